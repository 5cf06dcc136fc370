const lineBreaks = new Set(['insertLineBreak', 'insertParagraph']);

/** Many phone keyboards send no Enter, only the line break that it would make. */
export const isLineBreak = ({ inputType }: InputEvent): boolean => lineBreaks.has(inputType);

/** Enter, by whichever of the two it comes. */
export const isEnter = (event: Event): boolean =>
  event instanceof KeyboardEvent ? event.key === 'Enter' : event instanceof InputEvent && isLineBreak(event);

/** The keyboard is still making a Chinese word of what was typed. */
export const isComposing = (event: Event): boolean =>
  (event instanceof KeyboardEvent || event instanceof InputEvent) && event.isComposing;
