/** The setup of a lesson plan or deck. Every change is saved by itself. */
import "./TeachSetupForm.css";
import { useState } from "react";
import { isBlank } from "#core/base/plain-text.ts";
import { MAX_HEADER_FIELD } from "#core/exam/setup.ts";
import { TEN_BAI_MAX } from "#core/teach/setup.ts";
import type { useSetupAutosave } from "../../artifact/setup-autosave.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Card } from "../../kit/Card.tsx";
import { Input } from "../../kit/Input.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { appTexts } from "../../texts/app-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { SlideFontNotice } from "../deck/SlideFontNotice.tsx";
import { EditApprovedDialog } from "../EditApprovedDialog.tsx";
import { type AnySetup, isOldVersion, type TeachView } from "../view.ts";
import { WishField } from "../WishField.tsx";
import { DeckLookCard } from "./DeckLookCard.tsx";
import { QuizAllocation } from "./QuizAllocation.tsx";
import { PrefilledMark, ScopeCard } from "./ScopeCard.tsx";
import type { DeckTemplates } from "./use-deck-templates.ts";

const teachHeaderFields = [
  { key: "truong", label: "Trường" },
  { key: "to", label: "Tổ" },
  { key: "giaoVien", label: "Họ và tên giáo viên" },
] as const;

const isForkable = (view: TeachView) => view.version.status === "approved" && !view.readOnly;

/** The form says at its top why this version cannot be changed. */
export const isToldByBanner = (view: TeachView) => isOldVersion(view) || view.project.archived || isForkable(view);

export function TeachSetupForm({
  view,
  autosave: { setup, error, change, saveAsDraft },
  templates,
  locked,
}: {
  view: TeachView;
  autosave: ReturnType<typeof useSetupAutosave<AnySetup>>;
  templates: DeckTemplates;
  locked: boolean;
}) {
  const { prefilled } = view.model;
  const header = teachHeaderFields.map(({ key }) => setup.header[key].trim()).filter(Boolean);
  return (
    <div className="lx-teach-form">
      {isOldVersion(view) && <Banner tone="info">{teachTexts.readOnlyOld}</Banner>}
      {view.project.archived && <Banner tone="info">{appTexts.archivedReadOnly}</Banner>}
      {isForkable(view) && <ApprovedBanner seq={view.version.seq} onFork={saveAsDraft} />}
      {error && <Banner tone="error">{error}</Banner>}
      <ScopeCard view={view} />
      <Card
        title={teachTexts.factName}
        headingLevel={3}
        collapsible
        defaultOpen={isBlank(setup.tenBai)}
        summary={setup.tenBai}
      >
        <Input
          label={<span className="ui-unseen">{teachTexts.factName}</span>}
          hint={
            <>
              {prefilled.includes("tenBai") && (
                <>
                  <PrefilledMark />
                  {" · "}
                </>
              )}
              {teachTexts.tenBaiHelp}
            </>
          }
          error={isBlank(setup.tenBai)}
          maxLength={TEN_BAI_MAX}
          disabled={locked}
          value={setup.tenBai}
          onChange={({ target }) => change({ ...setup, tenBai: target.value })}
        />
      </Card>
      <Card
        title="Header"
        headingLevel={3}
        collapsible
        defaultOpen={false}
        summary={header.join(" · ") || "Chưa điền"}
        actions={<Pill tone="neutral">{teachTexts.notSent}</Pill>}
      >
        <div className="lx-teach-form__row">
          {teachHeaderFields.map(({ key, label }) => (
            <Input
              key={key}
              label={label}
              maxLength={MAX_HEADER_FIELD}
              disabled={locked}
              value={setup.header[key]}
              onChange={({ target }) => change({ ...setup, header: { ...setup.header, [key]: target.value } })}
            />
          ))}
        </div>
      </Card>
      <Card title={teachTexts.wishLabel} headingLevel={3} actions={<Pill tone="warn">{teachTexts.sentVerbatim}</Pill>}>
        <WishField
          wish={setup.ghiChu}
          labelUnseen
          disabled={locked}
          onChange={(ghiChu) => change({ ...setup, ghiChu })}
        />
      </Card>
      {view.kind === "deck" && "quiz" in setup && (
        <>
          <DeckLookCard
            chosen={setup.mauId}
            templates={templates}
            disabled={locked}
            onChange={(mauId) => change({ ...setup, mauId })}
          />
          <SlideFontNotice slides={view.model.slides} look={view.model.giaoDien} />
          <QuizAllocation
            quiz={setup.quiz}
            disabled={locked}
            prefilled={prefilled.includes("quiz")}
            onChange={(quiz) => change({ ...setup, quiz })}
          />
        </>
      )}
    </div>
  );
}

function ApprovedBanner({ seq, onFork }: { seq: number; onFork: () => void }) {
  const [asking, setAsking] = useState(false);
  return (
    <>
      <Banner
        tone="info"
        action={
          <Button variant="secondary" size="sm" onClick={() => setAsking(true)}>
            Sửa trên bản nháp mới
          </Button>
        }
      >
        {teachTexts.approvedEditNote}
      </Banner>
      {asking && (
        <EditApprovedDialog
          seq={seq}
          confirmLabel="Tạo bản nháp"
          onCancel={() => setAsking(false)}
          onConfirm={() => {
            setAsking(false);
            onFork();
          }}
        />
      )}
    </>
  );
}
