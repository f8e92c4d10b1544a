/*
 * Shows the projects on this machine with search, filters and counts, and hosts the dialogs to
 * create and delete them. The filters are not kept in state: a chip or the search field writes
 * them to the address, the route comes back as a prop, and the query is derived from it. Archiving
 * and deletion run a command first and then reload the list, with a flag that tells the next
 * answer to look after the focus. A click on delete first fetches the project's impact, and the
 * dialog opens when that arrives.
 */
import "./ProjectsScreen.css";
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import { LEVELS } from "#core/base/vocabularies.ts";
import type { CommandOutput } from "#core/commands.ts";
import { projectsScreenContext } from "../../assistant/screen-contexts.ts";
import { usePublishScreenContext } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Chip } from "../../kit/Chip.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { Icon } from "../../kit/icons.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { focusIfIdle } from "../../shell/focus.ts";
import { navigate } from "../../shell/navigation.ts";
import { projectRoute, type Route, SEARCH_MAX } from "../../shell/routes.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { levelLabels, projectStatusLabels, screenLabels } from "../../texts/labels.ts";
import { CreateProjectDialog } from "./CreateProjectDialog.tsx";
import { DeleteProjectDialog } from "./DeleteProjectDialog.tsx";
import {
  emptyProjectList,
  type ProjectsFilter,
  projectsFilterFromRoute,
  projectsQuery,
  projectsRouteParams,
  takeProjectDeletedNote,
} from "./list.ts";
import { NoProjects } from "./NoProjects.tsx";
import { ProjectCard } from "./ProjectCard.tsx";

/**
 * Replaces the current history entry, so that typing a word does not leave one entry per letter to
 * go back through.
 */
const showFiltered = (filter: ProjectsFilter) =>
  navigate({ screen: "projects", params: projectsRouteParams(filter) }, { replace: true });

export function ProjectsScreen({ route }: { route: Route }) {
  const filter = projectsFilterFromRoute(route);
  const { data, error, loading, reload } = useCommandQuery("listProjects", projectsQuery(filter), {
    domains: ["projects"],
  });
  const counts = data?.counts;
  // counts.all leaves out the archived, which is why the active chip shows it too: 2 active and 1
  // archived make a total of 3. It is undefined before the first answer; 0 later selects the
  // picture for no projects over the sentence for no match.
  const total = counts && counts.all + counts.archived;

  const [creating, setCreating] = useState(false);
  // Holds the whole answer of getProject, project and impact, which is spread into the dialog as
  // props; undefined means closed.
  const [deleting, setDeleting] = useState<CommandOutput<"getProject">>();
  const [failure, setFailure] = useState<string>();
  // One moment for the whole visit: a new Date at every render would hand a different time to the
  // published context each time.
  const [openedAt] = useState(() => new Date());
  // Until the first answer an empty list is published, because a hook cannot be skipped.
  usePublishScreenContext(projectsScreenContext({ list: data ?? emptyProjectList, now: openedAt }));

  const heading = useRef<HTMLHeadingElement>(null);
  // Runs once on mount. Taking the note also clears it, so a later visit without a deletion falls
  // back to focusIfIdle.
  useEffect(() => {
    if (takeProjectDeletedNote()) heading.current?.focus();
    else focusIfIdle(heading.current);
  }, []);

  /** The card that the teacher worked on may be gone with the next answer, and the focus with it. */
  const checksFocus = useRef(false);
  const search = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new data is what may take a card away
  useLayoutEffect(() => {
    // A layout effect runs once the DOM has the new rows, before the browser paints. The flag
    // limits this to answers that follow the teacher's own change, so results arriving for a
    // search or filter do not move the focus.
    if (checksFocus.current) focusIfIdle(search.current);
    checksFocus.current = false;
  }, [data]);
  // The flag is set before the reload, so it is in place when the answer arrives. useCallback
  // keeps the function stable as long as reload is, and with it the callbacks given to the
  // memoized cards.
  const reloadAfterChange = useCallback(() => {
    checksFocus.current = true;
    reload();
  }, [reload]);

  const toggleArchived = useCallback(
    async ({ id, status }: ProjectRow) => {
      setFailure(undefined);
      // A toggle taken from the row as drawn: an active project is archived, one with another
      // status is brought back.
      const reply = await callCommand("setProjectArchived", { id, archived: status === "active" });
      if (!reply.ok) setFailure(errorMessage(reply.code, reply));
      // Reloads after a refusal as well, since the row on screen may no longer match what is
      // stored.
      reloadAfterChange();
    },
    [reloadAfterChange],
  );
  // The card knows just the row, while the dialog must name what goes with it, so the impact is
  // fetched first. If that fails, the banner explains it and no dialog opens.
  const askToDelete = useCallback(async ({ id }: ProjectRow) => {
    setFailure(undefined);
    const reply = await callCommand("getProject", { id });
    if (reply.ok) setDeleting(reply.data);
    else setFailure(errorMessage(reply.code, reply));
  }, []);

  // An error takes the place of the list only while there is no data. When a later read fails, the
  // rows already there stay, and aria-busy marks a read in progress.
  return (
    <div className="lx-page lx-projects">
      <header className="lx-projects__head">
        <div>
          <h1 ref={heading} tabIndex={-1}>
            {screenLabels.projects}
          </h1>
          <p className="lx-projects__total">{counts && `${total} dự án trên máy này`}</p>
        </div>
        <Button leftIcon="plus" onClick={() => setCreating(true)}>
          Tạo dự án
        </Button>
      </header>

      <div className="lx-projects__filters">
        <ProjectSearch ref={search} text={filter.q ?? ""} onChange={(q) => showFiltered({ ...filter, q })} />
        <FilterGroup label="Lọc theo cấp">
          <CountChip
            label="Tất cả"
            count={counts?.all}
            selected={!filter.level}
            onClick={() => showFiltered({ ...filter, level: undefined })}
          />
          {LEVELS.map((level) => (
            <CountChip
              key={level}
              label={levelLabels[level]}
              count={counts?.[level]}
              selected={filter.level === level}
              onClick={() => showFiltered({ ...filter, level })}
            />
          ))}
        </FilterGroup>
        <FilterGroup label="Lọc theo tình trạng">
          <CountChip
            label={projectStatusLabels.active}
            count={counts?.all}
            selected={!filter.status}
            onClick={() => showFiltered({ ...filter, status: undefined })}
          />
          <CountChip
            label={projectStatusLabels.archived}
            count={counts?.archived}
            selected={filter.status === "archived"}
            onClick={() => showFiltered({ ...filter, status: "archived" })}
          />
        </FilterGroup>
      </div>

      {failure && <Banner tone="error">{failure}</Banner>}

      {!data && (error ? <ErrorState message={errorMessage(error.code, error)} onRetry={reload} /> : <Loading />)}
      {data && (
        <div className="lx-projects__list" aria-busy={loading}>
          {/* A search that finds nothing says so aloud. */}
          <div role="status">
            {data.rows.length === 0 &&
              (total === 0 ? <NoProjects /> : <EmptyState sentence={appTexts.noMatch(data.searched)} />)}
          </div>
          {data.rows.length > 0 && (
            <ul className="lx-projects__grid" aria-label="Danh sách dự án">
              {data.rows.map((row) => (
                <ProjectCard key={row.id} row={row} onArchive={toggleArchived} onDelete={askToDelete} />
              ))}
            </ul>
          )}
        </div>
      )}

      {creating && (
        <CreateProjectDialog
          prefill={null}
          onCreated={({ id }) => {
            setCreating(false);
            navigate(projectRoute(id));
          }}
          onCancel={() => setCreating(false)}
        />
      )}
      {deleting && (
        <DeleteProjectDialog
          {...deleting}
          onCancel={() => setDeleting(undefined)}
          onDeleted={() => {
            setDeleting(undefined);
            // The deleted card takes its menu button with it, so this goes through the reload that
            // also checks the focus.
            reloadAfterChange();
          }}
        />
      )}
    </div>
  );
}

/** `text` is the one in the address. What is typed shows at once, and follows when the address changes by itself. */
function ProjectSearch({
  ref,
  text,
  onChange,
}: {
  ref: React.Ref<HTMLInputElement>;
  text: string;
  onChange: (text: string) => void;
}) {
  const [typed, setTyped] = useState(text);
  // The address text last seen, kept to tell a change of address from a redraw caused by typing.
  const [known, setKnown] = useState(text);
  // Setting state during render makes React draw again at once, without showing the old text
  // first; the condition ends the loop because known then equals text. If the address goes from
  // "toan" to no search, the field empties.
  if (text !== known) {
    setKnown(text);
    setTyped(text);
  }
  return (
    <search className="lx-projects__search">
      <Icon name="search" size={16} />
      <input
        ref={ref}
        type="search"
        className="ui-input"
        aria-label="Tìm dự án"
        placeholder="Tên dự án, không dấu cũng được"
        maxLength={SEARCH_MAX}
        value={typed}
        onChange={({ target }) => {
          // The field keeps the raw text, spaces included; trimming is left to the query, so a
          // space between two words is not lost while typing.
          setTyped(target.value);
          onChange(target.value);
        }}
      />
    </search>
  );
}

const FilterGroup = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset holds fields, these are buttons
  <div role="group" aria-label={label} className="lx-projects__chips">
    {children}
  </div>
);

/**
 * A count of 0 is shown as 0; only an unknown one becomes a figure space, which is as wide as a
 * digit and keeps the chip from jumping.
 */
const CountChip = ({
  label,
  count,
  ...chip
}: {
  label: string;
  /** Unknown until the first answer; the place for it is there. */
  count: number | undefined;
  selected: boolean;
  onClick: () => void;
}) => (
  <Chip {...chip}>
    {label} <span className="lx-projects__count">{count ?? "\u2007"}</span>
  </Chip>
);
