import "./shell/no-generated-code.ts";
import "./styles/index.css";
import { mountApp } from "./shell/mount-app.tsx";

mountApp();
