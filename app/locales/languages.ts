import ar from './ar.json';
import en from './en.json';
import fil from './fil.json';

/** All that sets a language apart. */
interface LanguageRecord {
  /** What it calls itself, in whatever language the page is shown. */
  name: string;
  direction: 'ltr' | 'rtl';
  /** Its texts by the English ones. It is complete when it has all of them. */
  texts: typeof en;
}

/** The languages that pages can be shown in. Settings keep their keys. */
export const LANGUAGES = {
  en: { name: 'English', direction: 'ltr', texts: en },
  fil: { name: 'Filipino', direction: 'ltr', texts: fil },
  ar: { name: 'العربية', direction: 'rtl', texts: ar },
} satisfies Record<string, LanguageRecord>;

export type Language = keyof typeof LANGUAGES;

export const ALL_LANGUAGES = Object.keys(LANGUAGES) as readonly Language[];

/** English for whatever is no known language. */
export function languageOf(stored: unknown): Language {
  return ALL_LANGUAGES.find((language) => language === stored) ?? 'en';
}
