import { startWindow } from "./start.tsx";

startWindow();
