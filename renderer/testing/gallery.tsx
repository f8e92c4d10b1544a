/** Every control in every state, for our own eyes: `npx vite`, then /testing/gallery.html. Not part of the application. */
import "../styles/index.css";
import "./gallery.css";
import { type ReactNode, useState } from "react";
import { createRoot } from "react-dom/client";
import { Banner } from "../kit/Banner.tsx";
import { Button } from "../kit/Button.tsx";
import { Card } from "../kit/Card.tsx";
import { Checkbox } from "../kit/Checkbox.tsx";
import { Chip } from "../kit/Chip.tsx";
import { ChoiceGroup } from "../kit/ChoiceGroup.tsx";
import { DocumentBar } from "../kit/DocumentBar.tsx";
import { EmptyState } from "../kit/EmptyState.tsx";
import { ErrorState } from "../kit/ErrorState.tsx";
import { IconButton } from "../kit/IconButton.tsx";
import { Infotip } from "../kit/Infotip.tsx";
import { Input } from "../kit/Input.tsx";
import { Loading } from "../kit/Loading.tsx";
import { Pill, type PillTone } from "../kit/Pill.tsx";
import { Progress } from "../kit/Progress.tsx";
import { Segmented } from "../kit/Segmented.tsx";
import { Select } from "../kit/Select.tsx";
import { Stepper } from "../kit/Stepper.tsx";
import { Switch } from "../kit/Switch.tsx";
import { Textarea } from "../kit/Textarea.tsx";
import { Tile } from "../kit/Tile.tsx";
import { Brand, Dialogs, Icons, Settings, Usage } from "./gallery-boxes.tsx";

const Row = ({ children }: { children: ReactNode }) => <div className="gallery__row">{children}</div>;
const Stack = ({ children }: { children: ReactNode }) => <div className="gallery__stack">{children}</div>;
const nothing = () => {};

const Buttons = () => (
  <Card title="Nút bấm">
    {(["primary", "secondary", "ghost", "danger"] as const).map((variant) => (
      <Row key={variant}>
        <Button variant={variant}>Tạo đề</Button>
        <Button variant={variant} leftIcon="sparkle">
          Sinh câu hỏi
        </Button>
        <Button variant={variant} busy>
          Đang lưu
        </Button>
        <Button variant={variant} disabled>
          Duyệt
        </Button>
      </Row>
    ))}
    <Row>
      <Button size="sm" leftIcon="download">
        Tải xuống
      </Button>
      <Button size="sm" variant="secondary" leftIcon="refresh" busy>
        Kiểm tra lại
      </Button>
      <Button size="sm" variant="ghost">
        Xem tất cả
      </Button>
      <Button size="lg">Bắt đầu</Button>
    </Row>
    <Row>
      <IconButton icon="settings" label="Cài đặt" />
      <IconButton icon="history" label="Lịch sử trò chuyện" aria-pressed />
      <IconButton icon="trash" label="Xoá đoạn chat" disabled />
    </Row>
  </Card>
);

const Fields = () => (
  <Card title="Ô nhập" subtitle="Nhãn ở trên, gợi ý ở dưới.">
    <Stack>
      <Input label="Tên dự án" required placeholder="Ví dụ: Toán 10A1 – Tổ Tự nhiên" />
      <Input
        label="Tên hiển thị"
        defaultValue="Nguyễn Thị Ngọc Ễnh"
        hint="Dùng trong lời chào và ở thanh bên. Để trống thì dùng tên của tài khoản."
      />
      <Input label="Số mã đề" error defaultValue="25" hint="Số mã đề phải từ 1 đến 24." />
      <Select
        label="Cấp học"
        options={[
          { value: "", label: "Mọi cấp" },
          { value: "k12", label: "Phổ thông" },
        ]}
      />
      <Textarea
        label="Mong muốn của thầy cô"
        rows={3}
        placeholder="Ví dụ: nhấn mạnh ví dụ thực tế, có trò chơi khởi động, giọng văn gần gũi"
      />
      <Input label="Chỉ đọc" disabled defaultValue="Đã duyệt" />
    </Stack>
  </Card>
);

function Choices() {
  const [level, setLevel] = useState<"k12" | "course" | "program" | null>("k12");
  const [days, setDays] = useState<"d30" | "d90" | "none">("d90");
  const [on, setOn] = useState(true);
  return (
    <Card title="Lựa chọn">
      <Stack>
        <ChoiceGroup
          legend="Cấp"
          name="level"
          value={level}
          onChange={setLevel}
          options={[
            { value: "k12", label: "Phổ thông" },
            { value: "course", label: "Học phần" },
            { value: "program", label: "Chương trình", disabled: true },
          ]}
        />
        <Segmented
          label="Giữ lịch sử"
          value={days}
          onChange={setDays}
          options={[
            { value: "d30", label: "30 ngày" },
            { value: "d90", label: "90 ngày" },
            { value: "none", label: "Không giới hạn" },
          ]}
        />
        <Row>
          <Chip selected={on} onClick={() => setOn(!on)}>
            Tất cả 12
          </Chip>
          <Chip onClick={nothing}>Phổ thông 9</Chip>
          <Chip onClick={nothing} disabled>
            Lưu trữ 0
          </Chip>
          <Chip>Học phần</Chip>
        </Row>
        <Row>
          <Checkbox label="Xáo trộn câu hỏi" defaultChecked />
          <Checkbox label="Xáo trộn đáp án" />
          <Checkbox label="Đã khoá" disabled defaultChecked />
          <Infotip text="Câu tự luận giữ nguyên thứ tự." />
        </Row>
        <Row>
          <Switch label="Mở sẵn trợ lý trong dự án" checked={on} onChange={setOn} />
          <Switch label="Tắt" checked={false} onChange={nothing} />
          <Switch label="Bận" checked busy onChange={nothing} />
          <Switch label="Khoá" checked disabled onChange={nothing} />
          <Switch label="Lớn" size="lg" checked={on} onChange={setOn} />
        </Row>
      </Stack>
    </Card>
  );
}

const tones: Record<PillTone, string> = {
  good: "Đã duyệt",
  warn: "Đề xuất",
  crit: "Lỗi",
  info: "Đang sinh",
  neutral: "Lưu trữ",
  brand: "Vận dụng",
  teal: "Giáo án",
  coral: "Slide",
  dark: "Mẫu",
};

function Display() {
  const [step, setStep] = useState("questions");
  return (
    <Card title="Hiển thị">
      <Stack>
        <Stepper
          label="Các bước soạn đề"
          value={step}
          onChange={setStep}
          steps={[
            { value: "setup", label: "Thiết lập" },
            { value: "questions", label: "Câu hỏi", count: 28 },
            { value: "export", label: "Xuất" },
          ]}
        />
        <Row>
          {(Object.keys(tones) as PillTone[]).map((tone) => (
            <Pill key={tone} tone={tone}>
              {tones[tone]}
            </Pill>
          ))}
        </Row>
        <Row>
          <Tile icon="exam" />
          <Tile icon="lesson" accent="teal" />
          <Tile icon="slides" accent="coral" />
          <Tile icon="research" accent="green" />
          <Tile icon="sparkle" size="lg" />
        </Row>
        <Progress ratio="42.50" level="ok" />
        <Progress ratio="87.50" level="near" />
        <Progress ratio="135.2" level="over" />
        <Loading />
      </Stack>
    </Card>
  );
}

const Messages = () => (
  <Card title="Thông báo">
    <Stack>
      <Banner tone="error">Không kết nối được máy chủ. Kiểm tra mạng rồi thử lại.</Banner>
      <Banner tone="warning">
        Mất mạng từ 14:30 05/01/2025. Trợ lý cần mạng để trả lời, việc trên máy vẫn làm được.
      </Banner>
      <Banner tone="info" action={<IconButton icon="close" label="Đóng thông báo" />}>
        Trợ lý gợi ý, thầy cô soát lại trước khi tạo.
      </Banner>
      <Banner tone="success">Đã lưu hồ sơ.</Banner>
      <ErrorState message="Không đọc được danh sách dự án." onRetry={nothing} />
      <EmptyState sentence="Chưa có dự án nào trên máy này." action={<Button leftIcon="plus">Tạo dự án</Button>} />
    </Stack>
  </Card>
);

createRoot(document.getElementById("root")!).render(
  <main className="gallery">
    <h1>Bộ điều khiển Lessora: Ễ trên Ự, Ẫ dưới Ỵ</h1>
    <div className="gallery__wide">
      <DocumentBar
        kind="exam"
        title="Kiểm tra giữa kỳ 1 – Toán 10"
        status={<Pill tone="warn">Đề xuất</Pill>}
        meta="Toán 10A1 – Tổ Tự nhiên · v3 · Sinh bằng AI"
        tools={
          <Select
            label={<span className="ui-unseen">Phiên bản</span>}
            options={[{ value: "3", label: "v3 · Đề xuất" }]}
          />
        }
        primary={<Button>Duyệt đề</Button>}
      >
        <Stepper
          label="Các bước"
          value="setup"
          onChange={nothing}
          steps={[
            { value: "setup", label: "Thiết lập" },
            { value: "questions", label: "Câu hỏi" },
            { value: "export", label: "Xuất" },
          ]}
        />
      </DocumentBar>
    </div>
    <Buttons />
    <Fields />
    <Choices />
    <Display />
    <Messages />
    <Dialogs />
    <Brand />
    <Usage />
    <Settings />
    <Card
      title="Phạm vi bài dạy"
      collapsible
      defaultOpen={false}
      summary="Toán · Lớp 10 · Mệnh đề và tập hợp"
      actions={<Pill tone="neutral">Chỉ đọc</Pill>}
    >
      Nội dung
    </Card>
    <Card title="Tên bài dạy" collapsible headingLevel={3} subtitle="Không ghi tên học sinh hay thông tin cá nhân.">
      Nội dung của thẻ đang mở.
    </Card>
    <Icons />
  </main>,
);
