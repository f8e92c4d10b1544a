/*
 * Draws one project as a list item: a large button that opens it, and beside it a menu to open,
 * archive or delete it. Opening navigates directly, while archiving and deletion are passed with
 * the row to the callbacks of the parent, which owns the commands and the reload. The menu stands
 * outside the large button because buttons cannot be nested.
 */
import "./ProjectCard.css";
import { memo } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import { Chip } from "../../kit/Chip.tsx";
import { Icon } from "../../kit/icons.tsx";
import { Menu } from "../../kit/Menu.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { navigate } from "../../shell/navigation.ts";
import { projectRoute } from "../../shell/routes.ts";
import { dateLabel, dateTimeLabel } from "../../texts/dates.ts";
import { levelLabels, projectStatusLabels } from "../../texts/labels.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";
import { MoreDots } from "./MoreDots.tsx";
import { ProjectCover } from "./ProjectCover.tsx";

/** Remembers its drawing: with hundreds of them, typing in the search field would be felt. */
export const ProjectCard = memo(
  ({
    row,
    onArchive,
    onDelete,
  }: {
    /**
     * memo compares this by reference: a row changed in place would not be redrawn, a new object
     * is.
     */
    row: ProjectRow;
    /**
     * This and onDelete must keep their identity between renders, or memo redraws the cards each
     * time; ProjectsScreen wraps both in useCallback.
     */
    onArchive: (row: ProjectRow) => void;
    onDelete: (row: ProjectRow) => void;
  }) => {
    // The id also prefixes the element ids that aria-describedby points to. The aria-label
    // replaces the button's inner text for screen readers, so tags and dates reach them through
    // that description.
    const { id, name, status } = row;
    const isActive = status === "active";
    const open = () => navigate(projectRoute(id));
    return (
      <li className="lx-project">
        <button
          type="button"
          className="lx-project__open"
          aria-label={`Mở ${name}`}
          aria-describedby={`${id}-tags ${id}-times`}
          onClick={open}
        >
          <ProjectCover project={row} />
          <span className="lx-project__text">
            <span className="lx-project__name" title={name}>
              {name}
            </span>
            <span id={`${id}-tags`} className="lx-project__tags">
              {row.isSample && <Pill tone="warn">{onboardingTexts.sample}</Pill>}
              <Chip>{levelLabels[row.level]}</Chip>
              <Pill tone={isActive ? "good" : "neutral"}>{projectStatusLabels[status]}</Pill>
            </span>
          </span>
          <span id={`${id}-times`} className="lx-project__times">
            <span>{`Tạo ${dateLabel(row.createdAt)}`}</span>
            <span className="lx-project__edited">
              <Icon name="edit" size={12} label="Sửa lần cuối" />
              {dateTimeLabel(row.updatedAt)}
            </span>
          </span>
        </button>
        <Menu
          label={<MoreDots />}
          accessibleLabel={`Thao tác khác với ${name}`}
          items={[
            { id: "open", label: "Chi tiết dự án", onSelect: open },
            { id: "archive", label: isActive ? "Lưu trữ" : "Bỏ lưu trữ", onSelect: () => onArchive(row) },
            { id: "delete", label: "Xoá dự án", onSelect: () => onDelete(row) },
          ]}
        />
      </li>
    );
  },
);
