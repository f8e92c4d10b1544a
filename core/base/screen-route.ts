/** The screens of the interface, as messages, action cards and job notes name them to the main process. */
import { z } from "zod";
import { Utf16Text } from "./utf16-text.ts";

/** Where a message can be sent from and what an action card can open. */
export const AssistantScreen = z.enum(["home", "projects", "project", "usage", "settings", "exam", "lesson", "deck"]);
export type AssistantScreen = z.infer<typeof AssistantScreen>;

export const ROUTE_MAX = 300;

/** The address of a screen inside a project. A conversation keeps it, to be opened again where it was held. */
export const ScreenRoute = Utf16Text(0, ROUTE_MAX).regex(/^#\/projects\/[^\s#]+$/);
export type ScreenRoute = z.infer<typeof ScreenRoute>;
