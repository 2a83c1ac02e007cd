import { choiceOf } from './stored-values';

/** The languages that pages can be shown in; `app/locales` has their texts. */
export type Language = 'en' | 'fil' | 'ar';

/** English for what names none of them. */
export function languageOf(code: unknown): Language {
  return choiceOf(code, ['en', 'fil', 'ar'], 'en');
}
