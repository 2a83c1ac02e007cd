import { ALL_LANGUAGES, LANGUAGES, type Language } from './languages';

const texts = new Map(
  ALL_LANGUAGES.map((language) => [language, new Map(Object.entries(LANGUAGES[language].texts))]),
);

/**
 * The English text for each text of any language. Where a text means something in two languages,
 * the upper one in their table wins, and so English does.
 */
const sources = new Map(
  [...texts.values()]
    .reverse()
    .flatMap((translations) => [...translations].map(([source, text]) => [text, source])),
);

/** The text of a page in this language, with the white space around it; unknown texts stay. */
export function translated(text: string, language: Language): string {
  const plain = text.trim().replace(/\s+/g, ' ');
  const translation = texts.get(language)?.get(sources.get(plain) ?? '') ?? plain;
  return translation === plain ? text : text.replace(text.trim(), () => translation);
}
