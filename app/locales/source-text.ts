import ar from './ar.json';
import en from './en.json';
import fil from './fil.json';

/** A language is complete when it has every text of the English document. */
const languages = { en, fil, ar } satisfies Record<string, typeof en>;

export type Locale = keyof typeof languages;

const texts = {
  en: new Map(Object.entries(en)),
  fil: new Map(Object.entries(fil)),
  ar: new Map(Object.entries(ar)),
};

/**
 * The English text for each text of any language. Where a text means something in two languages,
 * English wins.
 */
const sources = new Map(
  [ar, fil, en].flatMap((language) =>
    Object.entries(language).map(([source, text]) => [text, source]),
  ),
);

export function localeOf(code: unknown): Locale {
  return code === 'fil' || code === 'ar' ? code : 'en';
}

/** The text of a page in this language, with the white space around it; unknown texts stay. */
export function translated(text: string, locale: Locale): string {
  const plain = text.trim().replace(/\s+/g, ' ');
  const translation = texts[locale].get(sources.get(plain) ?? '') ?? plain;
  return translation === plain ? text : text.replace(text.trim(), () => translation);
}
