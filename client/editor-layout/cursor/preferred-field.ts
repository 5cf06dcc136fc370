/*
 * Reads and stores the name of the field to start in, and turns that name into an element and a
 * caption. preferredName gives the stored name, fieldNamed looks it up in the editor's form, and
 * preferredField adds the check that the field can be reached now. Names stay valid without an
 * open product, while elements are looked up anew on each call.
 */
import { $ } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { writeText } from '../../core/storage';
import { textWithout } from '../../ui/text-without';

/** The field that this account wants to start in, whatever product it opens. */

const standard = 'cost_price';

export const preferenceKey = (): string => `${services.directRetailEditModeKey()}:focusV1`;

export function preferredName(): string {
  // Covers storage that throws on access; a missing or empty value gives the standard as well.
  try {
    return localStorage.getItem(preferenceKey()) || standard;
  } catch {
    return standard;
  }
}

export const keepPreference = (key: string, name: string): boolean => writeText(key, name);

const controls = 'input:not([type="hidden"], [type="checkbox"], [type="radio"], [type="file"]), textarea, select';

/** A list that a text field stands in for is reached through that. */
function standInFor(field: Element | null): HTMLElement | null {
  if (!(field instanceof HTMLElement)) return null;
  const trigger = '.android-category-picker-trigger, #posProductStatusTrigger';
  // Looks for the trigger in the select's own label, and keeps the select if there is none.
  return (field.matches('select') ? field.closest('label')?.querySelector<HTMLElement>(trigger) : null) ?? field;
}

export function isUsableField(field: Element | null): field is HTMLElement {
  // Without a form contains() isn't called and the result is undefined, hence the comparison with
  // true.
  const isControl = field instanceof HTMLElement && field.matches(controls) && editorForm()?.contains(field);
  return isControl === true && !field.matches('.pos-money-output');
}

export function fieldNamed(name: string): HTMLElement | null {
  // The name comes from storage, so it is escaped: a quote in it would otherwise make the selector
  // invalid and throw. The id is tried when no element has the name.
  const named = editorForm()?.querySelector(`[name="${CSS.escape(name)}"]`);
  const field = standInFor(named ?? document.getElementById(name));
  return isUsableField(field) ? field : null;
}

function isReachable(field: HTMLElement): boolean {
  const isHidden = field.closest('[hidden], .hidden, .ael-hidden-group') !== null;
  // An element that isn't rendered, for instance in a closed dialog, has no client rects.
  return !isHidden && !field.matches(':disabled') && field.getClientRects().length > 0;
}

/** The cost, when the chosen field can't be reached in this product or this layout. */
export function preferredField(): HTMLElement | null {
  const chosen = fieldNamed(preferredName());
  // The fallback isn't checked for being reachable, and is null if the form lacks it.
  return chosen && isReachable(chosen) ? chosen : fieldNamed(standard);
}

const captions: Record<string, string> = { specification: '规格', unit_code: '单位', name: '商品名称' };

export function captionOf(field: HTMLElement | null): string {
  const name = field?.getAttribute('name') ?? '';
  const caption = field?.closest('.field')?.querySelector('.cap');
  const text = textWithout(caption, 'input, button, kbd, small, output, a, .visually-hidden');
  // The fixed captions win over the page's text. Then come the cell's caption without its controls
  // and hints, the field's own label, and last a text for no choice.
  return captions[name] || text.replace(/\s+/g, ' ').trim() || field?.ariaLabel || '未选择';
}

export const switchLabel = (): HTMLElement | null => $('#directRetailEditMode')?.closest('label') ?? null;
