import { LANGUAGES, type Language, languageOf } from './languages';
import { translated } from './source-text';

/** The language of the page. It has its texts in English and may change them at any time. */
export interface PageTranslation {
  /** Shows the language of this code, English for any other code, here and in the other windows. */
  setLocale(code: string, options?: { broadcast?: boolean }): Language;
  getLocale(): Language;
}

declare global {
  var MorvaneI18n: PageTranslation;
}

const STORED_LOCALE = 'morvane.locale';
const ATTRIBUTES = ['placeholder', 'title', 'aria-label'];

/** What a person or a device has named. */
const NAMED = '[data-i18n-ignore]';
/** Values and technical texts, whose attributes are translated all the same. */
const VALUES = `input, textarea, select, option, code, pre, [contenteditable="true"], [data-ltr],
  .timecode, .ip-address, .file-path, .osc-address, .device-name, .channel-label`;

/** Shows the page in the operator's language from now on, whatever is added or changed. */
export function translatePage(
  bridge?: Pick<PageBridge, 'broadcastLocale' | 'onLocaleChanged'>,
): void {
  let locale: Language = 'en';
  /** What was put in place of the page's own text. Anything else there came from the page. */
  const replaced = new WeakMap<Text | Attr, { own: string; shown: string }>();

  function translate(node: Text | Attr): void {
    const now = node.nodeValue ?? '';
    const before = replaced.get(node);
    const own = before?.shown === now ? before.own : now;
    const shown = translated(own, locale);
    if (shown !== now) node.nodeValue = shown;
    if (shown !== own) replaced.set(node, { own, shown });
    else if (before) replaced.delete(node);
  }

  function translateText(text: Text): void {
    if (!text.parentElement?.closest(VALUES)) translate(text);
  }

  function translateAttributes(element: Element): void {
    for (const name of ATTRIBUTES) {
      const attribute = element.getAttributeNode(name);
      if (attribute) translate(attribute);
    }
  }

  function translateTree(root: Node): void {
    const nodes = document.createTreeWalker(
      root,
      NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
      (node) =>
        node instanceof Element && node.matches(NAMED)
          ? NodeFilter.FILTER_REJECT
          : NodeFilter.FILTER_ACCEPT,
    );
    for (let node: Node | null = root; node; node = nodes.nextNode()) {
      if (node instanceof Text) translateText(node);
      else if (node instanceof Element) translateAttributes(node);
    }
  }

  function follow(changes: readonly MutationRecord[]): void {
    // Spares looking at the same element for each of its rows, when a long list changes.
    let passedOver: Node | undefined;
    for (const change of changes) {
      const { target } = change;
      if (target === passedOver) continue;
      const element = target instanceof Element ? target : target.parentElement;
      // What has left the page is looked at when it comes back: it may be somebody's name there.
      if (element?.isConnected && !element.closest(NAMED)) translateChange(change, element);
      else passedOver = target;
    }
  }

  function translateChange({ type, target, addedNodes }: MutationRecord, element: Element): void {
    if (type === 'attributes') translateAttributes(element);
    else if (target instanceof Text) translateText(target);
    for (const node of addedNodes) {
      const isNamed = node instanceof Element && node.matches(NAMED);
      if (node.isConnected && !isNamed) translateTree(node);
    }
  }

  function setLocale(code: unknown, { broadcast = true } = {}): Language {
    locale = languageOf(code);
    const { direction } = LANGUAGES[locale];
    const rtl = direction === 'rtl';
    document.documentElement.lang = locale;
    document.documentElement.dir = direction;
    document.body.classList.toggle('rtl-ui', rtl);
    translateTree(document);
    try {
      localStorage.setItem(STORED_LOCALE, locale);
    } catch {
      // The other windows are told all the same.
    }
    document.dispatchEvent(
      new CustomEvent('morvane-language-changed', { detail: { locale, rtl } }),
    );
    if (broadcast) bridge?.broadcastLocale(locale);
    return locale;
  }

  setLocale(localStorage.getItem(STORED_LOCALE), { broadcast: false });
  new MutationObserver(follow).observe(document, {
    subtree: true,
    childList: true,
    characterData: true,
    attributeFilter: ATTRIBUTES,
  });
  bridge?.onLocaleChanged((code) => setLocale(code, { broadcast: false }));
  globalThis.MorvaneI18n = { setLocale, getLocale: () => locale };
}
