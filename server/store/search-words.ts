/** Text as it is searched: without accents and in capitals, as the client compares it too. */
export const searchable = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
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

interface NamedProduct {
  name: string;
  chinese_name: string;
  short_name: string;
  additional_info: string;
  specification: number;
}

/** The words by which a product is found; those of its category and unit are looked up with them. */
export const wordsOfProduct = (product: NamedProduct): string =>
  searchable(
    [product.name, product.chinese_name, product.short_name, product.additional_info, product.specification].join(' '),
  );
