/** The colour fields that the palette serves, and what stands around them. */

const served = '#inquiryColumnSettingsRows input[type="color"], .ael-divider-controls input[type="color"]';

/** Also from a click on what lies in the field. */
export function servedField(target: EventTarget | null): HTMLInputElement | null {
  const field = target instanceof Element ? target.closest<HTMLInputElement>(served) : null;
  return field && !field.matches(':disabled') ? field : null;
}

export const isBackground = (field: HTMLInputElement | null): boolean => field?.name === 'background';

interface ColouredText {
  text: string;
  color: string;
  background: string;
}

/** The text that gets the colour, with the colours that it has. */
export function surroundingsOf(field: HTMLInputElement | null): ColouredText {
  const textIn = (root: Element | null | undefined, selector: string): string =>
    root?.querySelector<HTMLInputElement>(selector)?.value.trim() ?? '';
  const divider = field?.closest('.ael-divider-controls');
  if (divider) {
    return {
      text: textIn(divider, '[name="text"]'),
      color: textIn(divider, '[name="color"]'),
      background: textIn(divider, '[name="background"]'),
    };
  }
  const column = field?.closest('.inquiry-column-setting-row');
  return { text: textIn(column, '[name^="column_label_"]'), color: '', background: '' };
}
