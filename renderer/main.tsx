/*
 * Starts the renderer. Modules run in the order of their imports, so `no-generated-code.ts` has
 * run before any code that `mountApp` brings with it.
 */
import "./shell/no-generated-code.ts";
import "./styles/index.css";
import { mountApp } from "./frame/mount-app.tsx";

mountApp();
