import { withoutAccents } from '../../../client/core/values/folded-name';

/** Text as it is searched: without accents and in capitals, as the client compares it too. */
export const searchable = (text: string): string =>
  withoutAccents(text)
    // Quantities are written with a comma and stored with a point.
    .replace(/(\d),(?=\d)/g, '$1.')
    .toUpperCase();

/** The different words of a query. */
export const searchWords = (query: string): string[] => [
  ...new Set(
    searchable(query)
      .split(/\s+/)
      .filter((word) => word !== ''),
  ),
];

/** For `LIKE … ESCAPE '\'`: what the user typed stays text. */
const escapeLike = (text: string): string => text.replace(/[\\%_]/g, '\\$&');
export const containing = (text: string): string => `%${escapeLike(text)}%`;
export const startingWith = (text: string): string => `${escapeLike(text)}%`;
