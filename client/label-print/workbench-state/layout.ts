/** Room for the whole list of products as a table. */
export const wideLayout = (): MediaQueryList => matchMedia('(min-width: 901px)');

export const isWideLayout = (): boolean => wideLayout().matches;
