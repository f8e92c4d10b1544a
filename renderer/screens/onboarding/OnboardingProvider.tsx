import type { ReactNode } from "react";

/** Stands above the frame, which everything in the welcome and the tour points at. */
export const OnboardingProvider = ({ children }: { children: ReactNode }) => children;
