import { editorField } from '../../core/navigation/product-editor';
import { services } from '../../core/services';

/** "1kg" typed or pasted into the specification, which takes a number alone: the unit goes to its own field. */

/** "12o0" is a mistyped number and has no unit; "m3" is one. */
const numberAndUnit = /^(?<number>[\d.,\s]*)(?<unit>c?m3|\p{L}\D*)$/su;

const onlyNumber = '规格只填数字，“kg”这样的单位填在“单位”里';

/** True when the cursor has gone there too, for the letters that are still to come. */
function takeToUnitField(text: string): boolean {
  const unit = editorField('unit_code');
  if (!unit || unit.disabled || unit.readOnly || unit.value.trim()) return false;
  unit.focus({ preventScroll: true });
  unit.value = text;
  unit.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }));
  return true;
}

function splitTyped(event: InputEvent | CompositionEvent): void {
  const { target: field, data } = event;
  if (!(field instanceof HTMLInputElement) || field.name !== 'specification') return;
  if (event instanceof InputEvent && event.isComposing) return;
  const { number = '', unit = '' } = numberAndUnit.exec(data ?? '')?.groups ?? {};
  // The digits of a composed text are there already: typed again, they would make another number.
  if (!unit || (number && event.type === 'compositionend')) return;
  event.preventDefault();
  if (number.trim()) document.execCommand('insertText', false, number.trim());
  if (!field.value || !takeToUnitField(unit.trim())) services.notice(onlyNumber, true);
}

export function followUnitsInSpecification(form: HTMLFormElement): void {
  form.addEventListener('beforeinput', splitTyped);
  form.addEventListener('compositionend', splitTyped);
}
