import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** The dark look that comes with each version of GTK, where Linux browsers take their colours from. */
const darkThemes = {
  'gtk-3.0': '/org/gtk/libgtk/theme/Adwaita/gtk-dark.css',
  'gtk-4.0': '/org/gtk/libgtk/theme/Default/gtk-dark.css',
};
const NAME = 'Tavolen';
/**
 * All parts from which a window has colours before its page fills it: those of its frame, also while it
 * isn't in use, and of a text, which is what the browser puts behind a page.
 */
const BLACK_PARTS = `
.background, window.solid-csd,
headerbar, headerbar:backdrop,
.titlebar:not(headerbar), .titlebar:backdrop:not(headerbar),
.view, .view text, textview text,
decoration, decoration:backdrop, .solid-csd decoration, .solid-csd decoration:backdrop {
  background: #000;
  border-color: #000;
  box-shadow: none;
  transition: none;
}
`;

/**
 * Makes a theme in this folder, and returns the environment of a browser that uses it. GTK fills a
 * window with the theme's background until the browser has drawn it, and the browser draws a frame
 * until the window fills its display. So both are black: an audience sees them on a video output.
 */
export function useBlackWindows(folder: string): NodeJS.ProcessEnv {
  for (const [version, theme] of Object.entries(darkThemes)) {
    const place = path.join(folder, 'themes', NAME, version);
    mkdirSync(place, { recursive: true });
    writeFileSync(
      path.join(place, 'gtk.css'),
      `@import url("resource://${theme}");\n${BLACK_PARTS}`,
    );
  }
  const others = process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share';
  return { GTK_THEME: NAME, XDG_DATA_DIRS: `${folder}:${others}` };
}
