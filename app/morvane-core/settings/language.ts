import { choice } from './kinds';

/** The languages that pages can be shown in; `app/locales` has their texts. */
export const LANGUAGE = choice('en', [
  ['en', 'English'],
  ['fil', 'Filipino'],
  ['ar', 'العربية'],
]);

export type Language = typeof LANGUAGE.initial;
