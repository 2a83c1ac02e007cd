import type { WindowOptions } from '../../platform';
import type { PageMessage } from './page-guard';
import { MESSAGE_BINDING } from './page-script';

type Look = Pick<WindowOptions, 'title' | 'background'>;

/** The address of a page with nothing but the window's title and colour. `mark` is nowhere seen. */
export function emptyPage(look: Look, mark: string): string {
  return toAddress(look, `<!--${mark}-->`);
}

/** How long the operator may take to load a crashed page again. Then it loads by itself. */
const RELOAD_MS = 30_000;

/** The address of what the operator sees when a page has crashed. */
export function crashPage(look: Look): string {
  const style = `body { display: grid; place-content: center; justify-items: center; gap: 16px;
      height: 100vh; margin: 0; color: #e8eaed; font: 18px system-ui, sans-serif; }
    button { padding: 12px 24px; font: inherit; }`;
  const message: PageMessage = { what: 'reload' };
  const reload = `${MESSAGE_BINDING}('${JSON.stringify(message)}')`;
  return toAddress(
    look,
    `<style>${style}</style>This window has stopped working.
    <button>Load it again</button>
    <script>
      const reload = () => ${reload};
      document.querySelector('button').onclick = reload;
      setTimeout(reload, ${RELOAD_MS});
    </script>`,
  );
}

function toAddress({ title, background }: Look, content: string): string {
  const text = title.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  const html = `<!doctype html><title>${text}</title><body style="background:${background};color-scheme:dark">${content}`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(html)}`;
}
