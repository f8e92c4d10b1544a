/** The session that the frame read last, for every screen below it. */
import { createContext, useContext } from "react";
import type { Session } from "#core/app/session.ts";

export const SessionContext = createContext<Session | null>(null);

export function useSession() {
  const session = useContext(SessionContext);
  if (!session) throw new Error("useSession ngoài SessionContext");
  return session;
}
