import { createRoot } from "react-dom/client";
import "./styles/base.css";
import { ShellRoot } from "./shell/root.tsx";

const root = document.getElementById("root");
if (!root) throw new Error("The page has no root element");
createRoot(root).render(<ShellRoot />);
