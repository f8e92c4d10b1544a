/** Projects as teachers name them, and a main process that keeps them in memory. For tests, pictures and benchmarks. */
import type { ProjectRow } from "#core/app/project.ts";
import type { Session } from "#core/app/session.ts";
import { LEVELS } from "#core/base/vocabularies.ts";
import { type FakeHandlers, refusal } from "./fake-bridge.ts";

const NAMES = [
  "Toán 10A1 – Tổ Tự nhiên",
  "Ngữ văn 11: Chí Phèo và truyện ngắn hiện thực",
  "Ôn thi tốt nghiệp môn Vật lí 2026",
  "Nhập môn Khoa học dữ liệu",
  "Chương trình đào tạo Sư phạm Tiểu học, khoá 48",
  "Tiếng Anh 6 – Global Success",
  "Lịch sử và Địa lí 8",
  "Bồi dưỡng học sinh giỏi Hoá học 12: este, lipit và cacbohiđrat",
  "Giáo dục kinh tế và pháp luật 10",
  "Tin học 7",
];

const DAY_MS = 86_400_000;
const START = Date.UTC(2026, 8, 1, 1, 30);

const uuid = (number: number) => `00000000-0000-4000-8000-${number.toString(16).padStart(12, "0")}`;

export function fakeProject(number: number, changes: Partial<ProjectRow> = {}): ProjectRow {
  const edited = new Date(START - number * 0.7 * DAY_MS).toISOString();
  const round = Math.floor(number / NAMES.length);
  return {
    id: uuid(number * 7919),
    level: LEVELS[number % 10 === 3 ? 1 : number % 10 === 4 ? 2 : 0],
    name: NAMES[number % NAMES.length]! + (round ? ` (${round + 1})` : ""),
    status: "active",
    aiOff: false,
    createdAt: new Date(START - (number + 20) * DAY_MS).toISOString(),
    updatedAt: edited,
    lastOpenedAt: edited,
    isSample: false,
    ...changes,
  };
}

export const fakeSession: Session = {
  aiSource: "server",
  hasAccount: true,
  unitName: null,
  accountName: "Nguyễn Thị Phương Thảo",
  accountEmail: "thao.nguyen@thpt-chuvanan.edu.vn",
  online: true,
  offlineSince: null,
  platform: "linux",
  appVersion: "0.1.0",
  glass: false,
  fullScreen: false,
  profile: { name: null, honorific: "co", avatar: null },
};

const plain = (text: string) => text.normalize("NFD").replace(/\p{M}/gu, "").replace(/đ/gi, "d").toLowerCase();

/** Answers what the project screens ask. `announce` is called after a change. */
export function projectHandlers(projects: ProjectRow[], announce: () => void): FakeHandlers {
  const find = (id: string) => {
    const project = projects.find((row) => row.id === id);
    if (!project) throw refusal("PROJECT_NOT_FOUND");
    return project;
  };
  const active = (level?: string) =>
    projects.filter((row) => row.status === "active" && (!level || row.level === level)).length;

  return {
    listProjects({ query, level, status }) {
      const inFilter = projects.filter((row) => (!status || row.status === status) && (!level || row.level === level));
      const rows = query ? inFilter.filter(({ name }) => plain(name).includes(plain(query))) : inFilter;
      const counts = {
        all: active(),
        k12: active("k12"),
        course: active("course"),
        program: active("program"),
        archived: projects.length - active(),
        aiOff: 0,
      };
      return { rows, searched: inFilter.length, counts };
    },
    listRecentProjects: ({ limit }) => ({ rows: projects.slice(0, limit) }),
    latestConversation: () => ({ conversation: null }),
    listRecentConversations: () => ({ rows: [] }),
    listExamSubjects: () => ({
      subjects: [],
      standards: {
        code: "gdpt2018",
        status: "missing",
        version: null,
        checksum: null,
        filesChecked: 0,
        checkedAt: null,
      },
    }),
    getProject: ({ id }) => ({ project: find(id), impact: { artifacts: 3, exportFiles: 1, activeJobs: 0 } }),
    openProject: ({ id }) => find(id),
    listProjectActivity: ({ id }) => ({
      rows: [{ id: 1, at: find(id).createdAt, action: "project_create", result: "success" }],
    }),
    listExams: () => ({ rows: [] }),
    listTeach: () => ({ rows: [] }),
    listResearch: () => ({ rows: [] }),
    listConversations: () => ({ rows: [] }),
    listDocuments: () => ({ rows: [] }),
    getProjectSpace: () => ({
      instructions: "",
      memory: { text: "", updatedAt: null, refreshing: false },
      pinned: [],
      schedules: [],
    }),
    getExam() {
      throw refusal("ARTIFACT_NOT_FOUND");
    },
    createProject({ level, name }) {
      const created = fakeProject(projects.length, { level, name, updatedAt: new Date().toISOString() });
      projects.unshift(created);
      announce();
      return created;
    },
    setProjectArchived({ id, archived }) {
      const project = find(id);
      project.status = archived ? "archived" : "active";
      announce();
      return { changed: true, project };
    },
    deleteProject({ id }) {
      projects.splice(projects.indexOf(find(id)), 1);
      announce();
      return { removedFiles: 0 };
    },
  };
}
