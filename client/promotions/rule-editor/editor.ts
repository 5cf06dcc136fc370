/*
 * Builds the dialog in which an activity is created, changed or deleted, and carries it through to
 * the saved request. The dialog holds a general part and a part for the terms of its kind; the
 * terms see the editor only as an `EditorFrame`. Saving checks the fields, merges what both parts
 * read and hands it to `ActivityWrites`; deleting goes through the same guarded write. A failure
 * keeps the dialog open with its entries, and success closes it and then tells the caller. One
 * busy flag keeps a second write or a closing key from getting in between.
 */
import { promotionCodes } from '../../../contract/promotions';
import { connectionErrorText } from '../../core/connection-errors';
import { html, setHtml } from '../../core/dom';
import { isRecord } from '../../core/json-record';
import { services } from '../../core/services';
import { isPhoneLayout } from '../../ui/phone-layout';
import { setWorking } from '../../ui/working-button';
import type { RuleEditorElement, RuleEditorRequest } from '../inner-services';
import { PROMOTION_TYPE_NAMES } from '../kinds';
import { activityRules } from '../kit/activities';
import { confirmPromotionAction, showPhoneAlert } from '../kit/questions';
import { ActivityWrites } from '../kit/writes';
import { presentPhonePage } from '../phone/page';
import { createBoundTerms } from './bound-terms';
import { createTermsByProduct } from './by-product';
import { conflictOf, showPromotionConflict } from './conflict';
import type { ActivityTerms, EditorFrame } from './frame';
import { createGeneralFields, type GeneralFields } from './general-fields';
import { giftTerms } from './gift-terms';
import { createOrderTerms } from './order-terms';
import { showFirstProblem, showRefusal } from './problems';
import { KnownProducts } from './products';
import { tierTerms } from './tier-terms';

/** Builds the editor of an activity, and shows it. A kind that this room doesn't know brings its own terms. */
export function openPromotionRuleEditor(request: RuleEditorRequest, createTerms = termsOf): RuleEditorElement {
  return new RuleEditor(request, createTerms).editor;
}

/**
 * Chooses the part for the kind. Kinds with terms per product get all rules of the activity, while
 * the bound and the default case get only the opened rule.
 */
function termsOf(frame: EditorFrame, { type, rule, product }: RuleEditorRequest): ActivityTerms {
  const rules = rule ? activityRules(rule) : [];
  switch (type) {
    case 'buy_get':
      return createTermsByProduct(frame, giftTerms, rules, product);
    case 'quantity_discount':
    case 'quantity_price':
      return createTermsByProduct(frame, tierTerms(type), rules, product);
    case 'bound':
      return createBoundTerms(frame, rule, product);
    default:
      return createOrderTerms(frame, rule);
  }
}

class RuleEditor implements EditorFrame {
  readonly editor = document.createElement('dialog');
  readonly fields: HTMLElement;
  readonly actions: HTMLElement;
  readonly products: KnownProducts;
  readonly #request: RuleEditorRequest;
  readonly #form: HTMLFormElement;
  readonly #error: HTMLElement;
  readonly #general: GeneralFields;
  readonly #terms: ActivityTerms;
  readonly #writes: ActivityWrites;
  /**
   * The form as it was when opened; `#leave` compares with it to decide whether to ask.
   */
  readonly #untouched: string;
  /**
   * True while a write is under way. `#write` and `#leave` both return early then.
   */
  #isBusy = false;

  constructor(request: RuleEditorRequest, createTerms: typeof termsOf) {
    const { type, rule, product, scope, host, returnHost } = request;
    const { editor } = this;
    this.#request = request;
    this.#writes = new ActivityWrites(scope, rule);
    this.products = new KnownProducts(rule ? activityRules(rule) : [], product);
    editor.dataset.kind = type;
    editor.setAttribute('aria-labelledby', 'promotionEditorTitle');
    setHtml(
      editor,
      html`<h2 id="promotionEditorTitle">${rule ? '修改' : '新增'}${PROMOTION_TYPE_NAMES[type]}</h2>
        <form novalidate>
          <div class="promo-rule-fields"></div>
          <p class="promo-rule-error" role="alert" data-about-field></p>
          <footer class="promo-rule-actions">
            ${rule && html`<button class="key bare" type="button" data-part="delete">删除活动</button>`}
            <span class="spring"></span>
            <button class="key" type="button" data-part="cancel">取消</button>
            <button class="key main" data-part="save">保存活动</button>
          </footer>
        </form>`,
    );
    // Comes before the parts are looked up and filled, so they are built in a dialog that is
    // already in the document.
    host.append(editor);
    this.#form = this.#part('form');
    this.fields = this.#part('.promo-rule-fields');
    this.actions = this.#part('.promo-rule-actions');
    this.#error = this.#part('.promo-rule-error');
    // The id is passed as a function, so it is asked for at each check and not fixed here.
    this.#general = createGeneralFields(this.fields, rule, () => this.ruleId());
    // Has to follow the general fields: the terms may read `weekdays` of the frame, which comes
    // from them.
    this.#terms = createTerms(this, request);
    // Taken after both parts have made their fields, or stored values would count as changes. It
    // precedes `begin`, so anything that puts into the form counts as filled in.
    this.#untouched = this.#filledIn();
    this.#bind();

    presentPhonePage(editor, this.#part('h2'), this.#form, returnHost, rule?.id);
    if (!isPhoneLayout()) this.#general.name.focus();
    if (!rule) this.#terms.begin?.();
  }

  get weekdays(): HTMLElement {
    return this.#general.weekdays;
  }

  ruleId(): string | undefined {
    return this.#writes.ruleId;
  }

  suggestName(name: string): void {
    // Fills an empty name only; one that was typed or stored stays.
    this.#general.name.value ||= name;
  }

  /** On the phone the line may lie outside the screen, and nobody sees that of a closed editor. */
  say(message: string): void {
    this.#error.textContent = '';
    if (!message) return;
    // `say('')` has stopped above, so a closed editor brings up a notice only for a real message.
    if (!this.editor.open) services.notice(message, true);
    else if (!showPhoneAlert(message)) this.#error.textContent = message;
  }

  #part<Part extends Element = HTMLElement>(selector: string): Part {
    const part = this.editor.querySelector<Part>(selector);
    if (!part) throw new Error(`The editor has no ${selector}.`);
    return part;
  }

  #bind(): void {
    const { editor } = this;
    // Puts the refresh on the element itself, so whoever holds the dialog can call it when a
    // product has changed.
    Object.assign(editor, { refreshPromotionProduct: (barcode: string) => this.#refreshProduct(barcode) });
    this.#part('[data-part="cancel"]').addEventListener('click', () => this.#leave());
    // The delete key exists only for a stored activity, hence the lookup that may find nothing
    // instead of `#part`, which throws.
    editor.querySelector('[data-part="delete"]')?.addEventListener('click', () => this.#delete());
    this.#form.addEventListener('submit', (event) => {
      // Without this the browser would submit the form itself and load another page.
      event.preventDefault();
      this.#save();
    });
    // A scanner ends with Enter, wherever the cursor is.
    this.#form.addEventListener('keydown', (event) => {
      const isField = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement;
      // Keeps Enter in a field from saving a half-filled activity or adding a line to the name.
      // Buttons still react to it, and an Enter that ends an input method's composition is left
      // alone.
      if (event.key === 'Enter' && isField && !event.isComposing) event.preventDefault();
    });
    // Escape raises this event, and by default the dialog would close at once. It is stopped so
    // that `#leave` can ask first.
    editor.addEventListener('cancel', (event) => {
      event.preventDefault();
      void this.#leave();
    });
    editor.addEventListener('close', () => {
      editor.remove();
      // Somebody else may have changed the activity, or the answer to its own change was lost.
      if (this.#writes.hasFailed) this.#request.onSaved('');
    });
  }

  /** All that would be saved, as a text to compare. */
  #filledIn(): string {
    // Holds each named field as a pair in document order. Unchecked days are missing from it, so a
    // changed day counts as well.
    return JSON.stringify([...new FormData(this.#form)]);
  }

  /** What is filled in goes with the editor. */
  async #leave(): Promise<void> {
    if (this.#isBusy) return;
    // An unchanged form closes without a question.
    if (this.#filledIn() === this.#untouched || (await this.#isGivenUp())) this.editor.close();
  }

  async #isGivenUp(): Promise<boolean> {
    const [title, confirmText] = this.#request.rule ? ['放弃这次修改？', '放弃修改'] : ['放弃这个新活动？', '放弃新建'];
    const texts = { icon: '弃', title, message: '您填的内容会丢掉。', confirmText, cancelText: '继续填写' };
    // Lets the question find out whether the editor it belongs to is still open.
    const isCurrent = (): boolean => this.editor.open;
    const isConfirmed = await window.LumatraDialog?.confirm({ ...texts, focusCancel: true, isCurrent });
    // Without a dialog service the answer is undefined, which counts as no, so the entries stay.
    return isConfirmed === true;
  }

  #save(): void {
    this.say('');
    // Sets the messages on the general fields anew, which has to happen before the first problem
    // is looked for.
    this.#general.check();
    if (showFirstProblem(this.#form)) return;
    void this.#write('save', '正在保存…', async () => {
      // Read inside the callback on purpose: what `read` of the terms throws is then caught by
      // `#write` and shown like a refusal. The terms are spread last and win over a general field
      // of the same name.
      await this.#writes.save({ ...this.#general.read(), ...this.#terms.read() });
    });
  }

  async #delete(): Promise<void> {
    const { name = '' } = this.#request.rule ?? {};
    const isConfirmed = await confirmPromotionAction(
      this.editor,
      '确认删除活动？',
      name,
      '会从门店删除，收银恢复原价。',
      '删除',
    );
    if (isConfirmed) await this.#write('delete', '正在删除…', () => this.#writes.delete(), '活动已删除。');
  }

  /**
   * Runs one write at a time and puts the key back whatever happens. The caller gets `done`
   * through `onSaved`: a text after deleting, undefined after saving.
   */
  async #write(part: string, busyText: string, write: () => Promise<void>, done?: string): Promise<void> {
    if (this.#isBusy) return;
    const key = this.#part<HTMLButtonElement>(`[data-part="${part}"]`);
    const text = key.textContent;
    this.#setBusy(true);
    setWorking(key, true);
    key.textContent = busyText;
    try {
      await write();
      // Closes only after the write has succeeded; an error skips this and goes to `#explain`.
      this.editor.close();
      this.#request.onSaved(done);
    } catch (error) {
      this.#explain(error);
    } finally {
      key.textContent = text;
      setWorking(key, false);
      this.#setBusy(false);
    }
  }

  #setBusy(isBusy: boolean): void {
    this.#isBusy = isBusy;
    // Shuts the fields against typing, and the footer keys are disabled below. Escape still gets
    // through, which is why `#leave` checks the flag too.
    this.fields.inert = isBusy;
    for (const key of this.actions.querySelectorAll('button')) key.disabled = isBusy;
  }

  /**
   * Goes from the most specific to the most general: another activity, a missing permission, the
   * named field, then the whole editor. The last step also serves when the editor has closed or
   * the field isn't found.
   */
  #explain(error: unknown): void {
    const conflict = conflictOf(error);
    const { code, field } = isRecord(error) ? error : {};
    const message = connectionErrorText(error) || '没有成功，请再试一次';
    if (conflict) showPromotionConflict(conflict);
    else if (code === promotionCodes.noPermission) this.say('当前设备没有修改门店促销的权限');
    else if (!this.editor.open || !showRefusal(this.#form, String(field), message)) this.say(message);
  }

  async #refreshProduct(barcode: string): Promise<void> {
    // Stops if the refresh reports nothing to show, or if the editor was closed while it was
    // waiting.
    if (!(await this.products.refresh(barcode)) || !this.editor.open) return;
    for (const input of this.fields.querySelectorAll('input')) {
      // The ending matches both `barcode` and `related_barcode`.
      if (input.name.endsWith('barcode') && input.value === barcode) {
        // Acts as if the barcode had been typed again. It has to bubble, because amounts are
        // recalculated by listeners on elements around the fields.
        input.dispatchEvent(new Event('input', { bubbles: true }));
      }
    }
  }
}
