import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** The dark look that comes with each version of GTK, where Linux browsers take their colours from. */
const darkThemes = {
  'gtk-3.0': '/org/gtk/libgtk/theme/Adwaita/gtk-dark.css',
  'gtk-4.0': '/org/gtk/libgtk/theme/Default/gtk-dark.css',
};
const NAME = 'Tavolen';

/**
 * Makes a theme in this folder, and returns the environment of a browser that uses it. GTK fills a
 * window with the theme's background until the browser has drawn it. So that is black: an audience
 * sees it on a video output.
 */
export function useBlackWindows(folder: string): NodeJS.ProcessEnv {
  for (const [version, theme] of Object.entries(darkThemes)) {
    const place = path.join(folder, 'themes', NAME, version);
    mkdirSync(place, { recursive: true });
    writeFileSync(
      path.join(place, 'gtk.css'),
      `@import url("resource://${theme}");\n.background { background: #000; }\n`,
    );
  }
  const others = process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share';
  return { GTK_THEME: NAME, XDG_DATA_DIRS: `${folder}:${others}` };
}
