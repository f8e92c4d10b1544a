import { Button } from "../../../kit/Button.tsx";
import { Dialog } from "../../../kit/Dialog.tsx";
import { SourcesCard } from "../../documents/SourcesCard.tsx";
import type { PanelDialogProps } from "./use-panel-write.ts";

/** The project's source documents. */
export const ContextDialog = ({ project, onClose }: Omit<PanelDialogProps, "run">) => (
  <Dialog
    title="Ngữ cảnh của dự án"
    size="xl"
    onClose={onClose}
    footer={
      <Button variant="secondary" onClick={onClose}>
        Đóng
      </Button>
    }
  >
    <p className="lx-side__message">Trợ lý đọc các tài liệu này khi trả lời trong dự án.</p>
    <SourcesCard project={project} onAttached={onClose} />
  </Dialog>
);
