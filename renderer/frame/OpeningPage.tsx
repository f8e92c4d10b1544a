import { Loading } from "../kit/Loading.tsx";
import { appTexts } from "../texts/app-texts.ts";

/** The same before the session and before the settings are there: the teacher sees one start. */
export const OpeningPage = () => (
  <main className="lx-page lx-page--opening">
    <Loading label={appTexts.opening} />
  </main>
);
