/*
 * Collects what is wrong in the validity of the fields themselves: setOwnMessages writes this
 * program's rules there as custom messages, beside the limits that the browser checks.
 * reportPosEditorValidity reads them back, marks the wrong fields, says the first complaint and
 * moves the cursor. What was said is kept in `report`, and later input lets renewReport replace or
 * withdraw it. startFormValidation must find the form in the page, because it attaches its
 * listeners to the form and fields that exist then.
 */
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { editorField, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { isBarcode } from '../../core/values/barcode';
import { prefersReducedMotion } from '../../ui/motion/preference';
import { textWithout } from '../../ui/text-without';
import { followUnitsInSpecification } from './unit-after-number';
import { limitMessage, optionalPriceMessage, retailPriceMessage, specificationMessage } from './validation-rules';

/** Checks the form before it is saved, and leads the user to the first field that is wrong. */

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** A browser keeps what it can't read out of the value. */
const isEmpty = ({ value, validity }: HTMLInputElement): boolean => !value.trim() && !validity.badInput;

/**
 * Text that the browser can't read counts as filled in, so the user isn't told that the field is
 * empty.
 */
function posSpecificationError(field: HTMLInputElement): string {
  return specificationMessage(isEmpty(field), services.posEditorNumber(field.value));
}

function checkPrice(name: string, message: (isEmpty: boolean, price: number | null) => string): void {
  const field = editorField(name);
  // Without such a field the optional call stops before its arguments, so neither of the two
  // readings meets a null.
  field?.setCustomValidity(message(isEmpty(field), services.getPosMoneyNumber(field)));
}

/**
 * The messages are written anew at each check, the empty ones too: a custom message keeps its
 * field invalid until it is replaced by an empty one.
 */
function setOwnMessages(): void {
  const barcode = editorField('barcode');
  barcode?.setCustomValidity(isBarcode(barcode.value) ? '' : '请填写商品条码，1 到 32 位数字');
  const name = editorField<HTMLTextAreaElement>('name');
  name?.setCustomValidity(name.value.trim() ? '' : '请填写商品名称');
  const specification = editorField('specification');
  specification?.setCustomValidity(services.posSpecificationError(specification));
  const category = editorField<HTMLSelectElement>('category_code');
  category?.setCustomValidity(category.value ? '' : '请选择一级分类');
  const unit = editorField('unit_code');
  // The returned unit isn't needed, since the call leaves its verdict in the field's validity.
  if (unit) services.resolvePosUnitInput(unit);
  checkPrice('retail_price', retailPriceMessage);
  checkPrice('cost_price', (...price) => optionalPriceMessage('成本价', ...price));
  checkPrice('carton_price', (...price) => optionalPriceMessage('整箱价', ...price));
  checkPrice('promotion_price', (...price) => optionalPriceMessage('优惠单价', ...price));
}

/**
 * Without the number module the fields count as valid here. When that module refuses a number, the
 * own messages are not renewed, so they can't write over what it left in the fields. The answer
 * comes from the report, which reads the validity of the whole form.
 */
function validatePosEditorForm(form: HTMLFormElement): boolean {
  window.VarnoProductEditorDetails?.validateInventoryReason();
  const fieldsAreValid = window.VarnoArgentinaNumbers?.validateForm(form) ?? true;
  if (fieldsAreValid) setOwnMessages();
  return services.reportPosEditorValidity(form);
}

/**
 * The elements of a form also include buttons, fieldsets and outputs, which are passed over.
 */
function isControl(element: Element): element is Control {
  return ['INPUT', 'SELECT', 'TEXTAREA'].includes(element.tagName);
}

/**
 * A disabled field or a read-only input is exempt from the browser's validation, so it can't hold
 * up a save.
 */
const isWrong = (control: Control): boolean => control.willValidate && !control.validity.valid;

/**
 * In the order of the document, which is why the first one is also the first that the user meets.
 */
const wrongOnes = (form: HTMLFormElement): Control[] => [...form.elements].filter(isControl).filter(isWrong);

/**
 * An element that isn't rendered, for example under `display: none`, has no rectangles.
 */
const isReachable = (control: HTMLElement): boolean =>
  !control.matches(':disabled') && control.getClientRects().length > 0;

/** On the phone a picker stands in for the selects. */
function controlToFocus(target: HTMLElement): HTMLElement | undefined {
  const cell = target.closest('[data-pos-field], .field');
  const within = (selector: string): HTMLElement | undefined =>
    [...(cell?.querySelectorAll<HTMLElement>(selector) ?? [])].find(isReachable);
  const picker = target.matches('select') ? within('.android-category-picker-trigger') : undefined;
  return picker ?? (isReachable(target) ? target : within('input, select, textarea, button'));
}

/**
 * A custom message names its field itself. A limit message doesn't, so the caption goes before it,
 * without key hints, links and buttons: 1200 as a profit gives 利润 and 要填 0 到 1.000.
 */
function complaintOf(control: Control): string {
  const wanted = control.validity.customError || !(control instanceof HTMLInputElement) ? '' : limitMessage(control);
  if (!wanted) return control.validationMessage || '请检查商品输入。';
  const caption = control.closest('.field')?.querySelector('.cap');
  return `${textWithout(caption, 'kbd, small, a, button, .visually-hidden').trim()}${wanted}`;
}

/** Red until something else is filled in. What a picker shows changes with the select behind it. */
function markWrong(target: Control): void {
  const control = controlToFocus(target);
  if (!control) return;
  control.ariaInvalid = 'true';
  const unmark = (): void => control.removeAttribute('aria-invalid');
  // The two are often the same element. Where another control stands in for the target, a change
  // to either takes the mark off.
  for (const changed of new Set([target, control]))
    for (const event of ['input', 'change']) changed.addEventListener(event, unmark, { once: true });
}

function unmarkAll(form: HTMLFormElement): void {
  for (const marked of form.querySelectorAll('[aria-invalid]')) marked.removeAttribute('aria-invalid');
}

/**
 * The flash started last, kept so that a new one can end it and two fields don't flash together.
 */
let flash: Animation | null = null;

/** The phone's keyboard leaves little of the form to be seen. */
function flashOutline(control: HTMLElement): void {
  flash?.cancel();
  const steady = { outline: '3px solid var(--bad)', outlineOffset: '2px' };
  const wide = { outline: '3px dashed var(--bad)', outlineOffset: '5px' };
  // Both take equally long: three rounds of 450 ms are the 1350 ms of the steady outline.
  flash = prefersReducedMotion()
    ? control.animate([steady, steady], { duration: 1350 })
    : control.animate([steady, wide, steady], { duration: 450, iterations: 3 });
}

interface Report {
  /**
   * The whole message with its prefix, by which renewReport recognises it in the status line.
   */
  text: string;
  /**
   * Kept so that the next complaint begins with the same words.
   */
  prefix: string;
  /** The only field that was asked about; without it the whole form. */
  field: Control | null;
}

let report: Report | null = null;

function reportText(target: Control, prefix: string): string {
  // Where nothing can take the cursor, the message adds that the field is hidden in the interface
  // settings.
  return `${prefix}${complaintOf(target)}${controlToFocus(target) ? '' : '（这一格在“界面设置”里隐藏了）'}`;
}

/** What stands beside the keys goes with its reason: the next complaint takes its place, if there is one. */
function renewReport(form: HTMLFormElement, { type, target: changed }: Event): void {
  const status = $('#posEditorStatus');
  if (!report || !status) return;
  const { text, prefix, field } = report;
  // Something else stands in the status line by now, so that text is left alone and the report
  // given up. The text is searched for, not compared, since the box may also hold the close
  // button.
  if (!status.textContent.includes(text)) {
    report = null;
    return;
  }
  // The short name comes by itself, and a text that is still being typed isn't wrong yet.
  const wrong = field ? [field].filter(isWrong) : wrongOnes(form).filter(({ name }) => name !== 'short_name');
  // During typing the field being typed in is passed over; its `change` event, once the entry is
  // finished, judges it as well.
  const next = wrong.find((control) => type !== 'input' || control !== changed);
  const nextText = next ? reportText(next, prefix) : '';
  if (nextText === text) return;
  window.VarnoSaveResultNotices?.dismiss(text);
  // Closed, or gone after its time, it doesn't come back.
  const isShown = nextText !== '' && !status.classList.contains('hidden');
  report = isShown ? { text: nextText, prefix, field } : null;
  // The status line's note of the failure moves on only if it was about the replaced text.
  if (isShown && status.dataset.failure === text) status.dataset.failure = nextText;
  setEditorStatus(isShown ? nextText : '');
}

function reportPosEditorValidity(form: HTMLFormElement, field?: Element | null, prefix = '还不能保存：'): boolean {
  // Anything passed in that isn't an input, select or textarea counts as no field, and the whole
  // form is looked through.
  const asked = field instanceof HTMLElement && isControl(field) ? field : null;
  const wrong = asked ? [asked] : wrongOnes(form);
  const [target] = wrong;
  if (!target) return true;
  window.VarnoAndroidEditorLayout?.reveal(target);
  // Has to be open before a control is marked or focused, because a field in a closed fold can't
  // take the cursor.
  const fold = target.closest('details');
  if (fold) fold.open = true;
  // The short name comes by itself with the rest.
  for (const one of wrong) if (one === target || one.name !== 'short_name') markWrong(one);
  const control = controlToFocus(target);
  const message = reportText(target, prefix);
  report = { text: message, prefix, field: asked };
  setEditorStatus(message);
  services.notice(message, true);
  if (!control) return false;
  control.scrollIntoView({ block: 'center' });
  // The line before has already centred the field, and focusing would otherwise scroll once more.
  control.focus({ preventScroll: true });
  if (isAndroidApp()) flashOutline(control);
  return false;
}

export function startFormValidation(): void {
  provide({ validatePosEditorForm, posSpecificationError, reportPosEditorValidity });
  for (const name of ['barcode', 'name', 'specification']) {
    const field = editorField(name);
    // The event gets here before it bubbles up to the form, so renewReport no longer finds the old
    // message on this field. The rule itself is applied again at the next check.
    field?.addEventListener('input', () => field.setCustomValidity(''));
  }
  const form = editorForm();
  form?.addEventListener('reset', () => unmarkAll(form));
  if (!form) return;
  followUnitsInSpecification(form);
  for (const event of ['input', 'change']) form.addEventListener(event, (change) => renewReport(form, change));
}
