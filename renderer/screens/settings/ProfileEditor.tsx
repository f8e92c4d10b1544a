import { type ChangeEvent, useRef, useState } from "react";
import { type Honorific, PROFILE_NAME_MAX, type Profile, type Session } from "#core/app/session.ts";
import { Avatar } from "../../kit/Avatar.tsx";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { ChoiceGroup } from "../../kit/ChoiceGroup.tsx";
import { Input } from "../../kit/Input.tsx";
import { SettingsGroup } from "../../kit/Settings.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { profileOf } from "../../texts/formats.ts";
import { avatarMaxBytes } from "./choices.ts";
import { cropAvatar } from "./crop-avatar.ts";

type Values = { name: string; honorific: Honorific | null; avatar: string | null };

const honorificOptions = [
  { value: "thay", label: "Thầy" },
  { value: "co", label: "Cô" },
  { value: "none", label: "Không chọn" },
] as const;

const areSame = (one: Values, other: Values) =>
  one.name.trim() === other.name.trim() && one.honorific === other.honorific && one.avatar === other.avatar;

const valuesOf = (session: Pick<Session, "profile" | "accountName">): Values => {
  const profile = profileOf(session);
  return { ...profile, name: profile.name ?? "" };
};

/** Saved from here, also by an editor that has been left, until the session tells of it. */
let sentProfile: Profile | null = null;

/** How the teacher wishes to be shown and addressed. */
export function ProfileEditor({ session }: { session: Session }) {
  const stored = valuesOf({ ...session, profile: sentProfile ?? session.profile });
  if (areSame(stored, valuesOf(session))) sentProfile = null;
  /** Only what the teacher touched: everything else follows the session. */
  const [edits, setEdits] = useState<Partial<Values>>({});
  const values = { ...stored, ...edits };
  const [saved, setSaved] = useState<Values | null>(null);
  const [saving, setSaving] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const isSaved = saved !== null && areSame(values, saved);
  const isChanged = !isSaved && !areSame(values, stored);

  const fileInput = useRef<HTMLInputElement>(null);
  const pictureButton = useRef<HTMLButtonElement>(null);
  const [reading, setReading] = useState(false);

  function edit(changes: Partial<Values>) {
    setEdits((earlier) => ({ ...earlier, ...changes }));
    setSaved(null);
  }

  async function choosePicture({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    // Only so does choosing the same file again count as a change.
    target.value = "";
    setFailure(null);
    setSaved(null);
    if (!file) return;
    if (!file.type.startsWith("image/") || file.size > avatarMaxBytes) {
      return setFailure("Chọn một tệp ảnh (JPG, PNG) dưới 15 MB.");
    }
    setReading(true);
    const avatar = await cropAvatar(file).catch(() => null);
    setReading(false);
    if (avatar) edit({ avatar });
    else setFailure("Không đọc được ảnh này. Thử một ảnh JPG hoặc PNG khác.");
  }

  function removePicture() {
    edit({ avatar: null });
    // The button that was pressed goes with the picture.
    pictureButton.current?.focus();
  }

  async function save() {
    const sent = { ...values, name: values.name.trim() };
    setFailure(null);
    setSaving(true);
    sentProfile = { ...sent, name: sent.name || null };
    const reply = await callCommand("saveProfile", sent);
    setSaving(false);
    if (reply.ok) return setSaved(sent);
    sentProfile = null;
    setFailure(errorMessage(reply.code, reply));
  }

  return (
    <SettingsGroup title="Hồ sơ">
      <div className="lx-profile">
        <div className="lx-profile__picture">
          <Avatar className="lx-avatar--lg" name={values.name} src={values.avatar} />
          <Button
            ref={pictureButton}
            variant="secondary"
            size="sm"
            leftIcon="edit"
            busy={reading}
            onClick={() => fileInput.current?.click()}
          >
            {values.avatar === null ? "Chọn ảnh" : "Đổi ảnh"}
          </Button>
          {values.avatar !== null && (
            <Button variant="ghost" size="sm" aria-disabled={reading} onClick={removePicture}>
              Xoá ảnh
            </Button>
          )}
          <input ref={fileInput} type="file" accept="image/png,image/jpeg" hidden onChange={choosePicture} />
        </div>
        <Input
          label="Tên hiển thị"
          hint="Dùng trong lời chào và ở thanh bên. Để trống thì dùng tên của tài khoản."
          placeholder={session.accountName ?? "Họ và tên"}
          maxLength={PROFILE_NAME_MAX}
          value={values.name}
          onChange={({ target }) => edit({ name: target.value })}
        />
        <ChoiceGroup
          legend="Xưng hô"
          name="profile-honorific"
          value={values.honorific ?? "none"}
          options={honorificOptions}
          onChange={(choice) => edit({ honorific: choice === "none" ? null : choice })}
        />
        {failure && <Banner tone="error">{failure}</Banner>}
      </div>
      <footer className="lx-profile__foot">
        <p role="status">{isSaved ? "Đã lưu hồ sơ." : "Lưu trên máy này."}</p>
        <Button busy={saving} aria-disabled={!isChanged} onClick={save}>
          Lưu hồ sơ
        </Button>
      </footer>
    </SettingsGroup>
  );
}
