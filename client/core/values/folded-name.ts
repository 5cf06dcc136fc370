export const withoutAccents = (text: string): string => text.normalize('NFD').replace(/[\u0300-\u036f]/g, '');

/** The form in which names are compared: "Raúl", "RAUL" and "raul " are the same. */
export const foldedName = (name: string): string => withoutAccents(name).trim().toLocaleLowerCase();
