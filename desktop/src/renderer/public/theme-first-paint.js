// Runs before the first paint, so that the window never flashes in the other theme. It is a file of
// its own because the page's policy allows no inline script.
(() => {
  let theme = null;
  try {
    theme = localStorage.getItem("torvel-theme");
  } catch {
    // Storage that can't be read counts as no choice.
  }
  if (theme === "system") {
    theme = matchMedia("(prefers-color-scheme: light)").matches ? "light" : "dark";
  }
  const platform = window.torvel?.platform;
  const root = document.documentElement;
  root.dataset.theme = theme === "light" ? "light" : "dark";
  if (!platform) root.dataset.platform = "darwin";
  else root.dataset.platform = ["win32", "darwin"].includes(platform) ? platform : "linux";
})();
