import { ALL_LANGUAGES, LANGUAGES, type Language, languageOf } from '../../locales/languages';
import type { Kind } from './kinds';

/** The language that pages are shown in. */
export const LANGUAGE = {
  initial: 'en',
  read: languageOf,
  choices: ALL_LANGUAGES.map((language) => [language, LANGUAGES[language].name] as const),
} satisfies Kind<Language>;
