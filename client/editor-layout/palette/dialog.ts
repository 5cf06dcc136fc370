/*
 * Builds one modal dialog and lends it to whichever colour field is passed to `open()`. Clicks
 * inside it run through `#press`, which picks a swatch, changes to the sliders, confirms or
 * leaves. `#colour` holds the choice of the swatch view and `#working` the mixture of the slider
 * view. A mixture moves into `#colour` with the slider view's own confirm button, and the field
 * receives `#colour` only when the swatch view is confirmed as well. Closing by any way hands the
 * focus back to the field.
 */
import { html, setHtml } from '../../core/dom';
import { isColour, swatches, toColour, toHsv, usualColour } from './colours';
import { isBackground, surroundingsOf } from './fields';

/** One dialog for all colour fields: a few dark colours that can be read, and a chooser for any other. */

const markup = html`<header class="dialog-head">
    <h2 id="inquiryPaletteTitle"></h2>
    <span class="spring"></span>
    <button class="key bare close-sign" type="button" data-close-palette aria-label="关闭">×</button>
  </header>
  <div id="inquiryPresetView">
    <div class="inquiry-swatches">
      ${swatches.map(
        ([name, colour]) =>
          html`<button type="button" data-palette-color="${colour}" aria-label="${name} ${colour}" aria-pressed="false">${name}</button>`,
      )}
    </div>
    <p id="inquiryPalettePreview">文字颜色预览</p>
    <button class="key wide" type="button" id="inquiryPaletteCustom" aria-label="打开自定义调色盘">自定义颜色<i class="inquiry-custom-swatch"></i></button>
    <footer>
      <button class="key" type="button" id="inquiryPaletteCancel">取消</button>
      <button class="key main" type="button" id="inquiryPaletteApply">确定</button>
    </footer>
  </div>
  <div id="inquiryCustomColorView" hidden>
    <label>色调<input class="inquiry-hsv-slider" type="range" id="inquiryHue" min="0" max="360" step="1"></label>
    <label>饱和度<input class="inquiry-hsv-slider" type="range" id="inquirySaturation" min="0" max="100" step="0.1"></label>
    <label>明度<input class="inquiry-hsv-slider" type="range" id="inquiryValue" min="0" max="100" step="0.1"></label>
    <p class="inquiry-custom-chosen">已选择的颜色<span id="inquiryCustomPreview" role="img" aria-label="已选择的颜色预览"></span></p>
    <footer>
      <button class="key" type="button" id="inquiryCustomCancel">取消</button>
      <button class="key main" type="button" id="inquiryCustomApply">确定</button>
    </footer>
  </div>`;

export class ColourPalette {
  readonly #dialog = document.createElement('dialog');
  /**
   * The field being served; null once the focus has been handed back.
   */
  #field: HTMLInputElement | null = null;
  #colour = usualColour;
  /**
   * Kept apart from `#colour` so that leaving the sliders drops the mixture and the earlier choice
   * still stands.
   */
  #working = usualColour;

  constructor() {
    this.#dialog.className = 'dialog-frame inquiry-color-palette';
    this.#dialog.setAttribute('aria-labelledby', 'inquiryPaletteTitle');
    setHtml(this.#dialog, markup);
    document.body.append(this.#dialog);
    this.#dialog.addEventListener('click', (event) => this.#press(event));
    // Escape arrives here as `cancel`, and so takes the same path as the close and cancel buttons.
    this.#dialog.addEventListener('cancel', (event) => this.#leave(event));
    // Told late: by then it may serve the next field.
    this.#dialog.addEventListener('close', () => !this.#dialog.open && this.#returnToField());
    for (const slider of this.#sliders()) {
      for (const type of ['input', 'change']) slider.addEventListener(type, () => this.#readSliders());
    }
  }

  /**
   * The field has to be stored first, because the title and the preview are both worked out from
   * it.
   */
  open(field: HTMLInputElement): void {
    // While the dialog is open it keeps its field; a further call changes nothing.
    if (this.#dialog.open) return;
    this.#field = field;
    this.#showSwatches();
    // Capital letters pass `isColour`, but the swatches are compared as plain strings, so
    // `#AA1122` would press none of them without the change to small letters.
    this.#choose(isColour(field.value) ? field.value.toLowerCase() : usualColour);
    this.#dialog.showModal();
    // `#choose` has just marked the matching swatch. A colour outside the list marks none, and the
    // focus goes to the close button.
    const chosen = this.#dialog.querySelector<HTMLElement>('[data-palette-color][aria-pressed="true"]');
    (chosen ?? this.#find('[data-close-palette]')).focus({ preventScroll: true });
  }

  /**
   * Throws instead of returning null, so a selector that no longer fits the markup shows up at
   * once.
   */
  #find<T extends HTMLElement>(selector: string): T {
    const found = this.#dialog.querySelector<T>(selector);
    if (!found) throw new Error(`The palette has no ${selector}.`);
    return found;
  }

  /**
   * The order hue, saturation, value is relied on wherever the result is taken apart by position.
   */
  #sliders(): HTMLInputElement[] {
    return ['#inquiryHue', '#inquirySaturation', '#inquiryValue'].map((id) => this.#find<HTMLInputElement>(id));
  }

  /**
   * Which view is shown is read from the markup itself; there is no separate flag to keep in step.
   */
  get #isMixing(): boolean {
    return !this.#find('#inquiryCustomColorView').hidden;
  }

  #showView(isMixing: boolean): void {
    this.#find('#inquiryPresetView').hidden = isMixing;
    this.#find('#inquiryCustomColorView').hidden = !isMixing;
    const title = isBackground(this.#field) ? '选择背景颜色' : '选择字体颜色';
    this.#find('#inquiryPaletteTitle').textContent = isMixing ? '选择颜色' : title;
  }

  #showSwatches(): void {
    this.#showView(false);
  }

  /**
   * Makes a colour the current choice and redraws what depends on it: the pressed swatch, the
   * custom button and the preview. The field itself is not touched.
   */
  #choose(colour: string): void {
    this.#colour = colour;
    for (const swatch of this.#dialog.querySelectorAll<HTMLElement>('[data-palette-color]')) {
      swatch.style.background = swatch.dataset.paletteColor ?? '';
      swatch.ariaPressed = String(swatch.dataset.paletteColor === colour);
    }
    const custom = this.#find('#inquiryPaletteCustom');
    custom.dataset.color = colour;
    custom.style.setProperty('--custom-color', colour);
    const { text, color, background } = surroundingsOf(this.#field);
    const preview = this.#find('#inquiryPalettePreview');
    const isBehind = isBackground(this.#field);
    preview.textContent = text || (isBehind ? '背景颜色预览' : '文字颜色预览');
    // For a background field the roles are exchanged: the chosen colour goes behind the text, and
    // the text takes the colour found beside the field.
    preview.style.color = isBehind ? color : colour;
    preview.style.background = isBehind ? colour : background;
  }

  #mix(): void {
    // Taken from the colour and not from the sliders, which round to their steps: `#aa1122` has
    // hue 353.3 but its slider stands at 353. Confirming without moving a slider therefore gives
    // back exactly the same colour.
    this.#working = this.#colour;
    const { hue, saturation, value } = toHsv(this.#colour);
    const wanted = [hue, saturation, value];
    for (const [index, slider] of this.#sliders().entries()) slider.value = String(wanted[index]);
    this.#showView(true);
    this.#paint();
    this.#find('#inquiryHue').focus({ preventScroll: true });
  }

  /**
   * From the first movement on, the mixture is what the three sliders say, including their
   * rounding.
   */
  #readSliders(): void {
    const [hue = 0, saturation = 0, value = 0] = this.#sliders().map((slider) => Number(slider.value));
    this.#working = toColour({ hue, saturation, value });
    this.#paint();
  }

  /**
   * Shows the mixture and colours two slider tracks to match. The saturation track ends in the
   * pure hue, and the value track ends in the hue at the present saturation, so both must be
   * redrawn after each movement.
   */
  #paint(): void {
    const [hue = 0, saturation = 0] = this.#sliders().map((slider) => Number(slider.value));
    const sample = this.#find('#inquiryCustomPreview');
    sample.dataset.color = this.#working;
    sample.style.background = this.#working;
    const full = toColour({ hue, saturation: 100, value: 100 });
    const bright = toColour({ hue, saturation, value: 100 });
    this.#find('#inquirySaturation').style.setProperty('--track', `linear-gradient(to right, #ffffff, ${full})`);
    this.#find('#inquiryValue').style.setProperty('--track', `linear-gradient(to right, #000000, ${bright})`);
  }

  /**
   * Serves confirming and leaving alike: the caller decides beforehand whether `#colour` has taken
   * over the mixture.
   */
  #backToSwatches(): void {
    this.#showSwatches();
    this.#choose(this.#colour);
    this.#find('#inquiryPaletteCustom').focus({ preventScroll: true });
  }

  #press(event: MouseEvent): void {
    const { target } = event;
    if (!(target instanceof Element)) return;
    // A click may land on the `<i>` inside the custom button, so the button around the target is
    // looked up.
    const key = target.closest<HTMLElement>('button');
    const colour = key?.dataset.paletteColor;
    // The order matters: buttons with a meaning of their own come first, and whichever button is
    // left, such as close or cancel, means leaving.
    if (colour) this.#choose(colour);
    else if (key?.id === 'inquiryPaletteCustom') this.#mix();
    else if (key?.id === 'inquiryPaletteApply') this.#apply();
    else if (key?.id === 'inquiryCustomApply') {
      this.#colour = this.#working;
      this.#backToSwatches();
    } else if (key || this.#isOutside(event)) this.#leave(event);
  }

  /**
   * A click on the backdrop has the dialog itself as its target, but so has one on the dialog's
   * own padding. The coordinates tell the two apart.
   */
  #isOutside({ target, clientX, clientY }: MouseEvent): boolean {
    const { left, right, top, bottom } = this.#dialog.getBoundingClientRect();
    return target === this.#dialog && (clientX < left || clientX > right || clientY < top || clientY > bottom);
  }

  /** From the chooser only back to the swatches. */
  #leave(event: Event): void {
    // For a `cancel` event this keeps the browser from closing the dialog, which must stay open
    // when the step only leads back to the swatches.
    event.preventDefault();
    if (this.#isMixing) this.#backToSwatches();
    else this.#close();
  }

  #apply(): void {
    const field = this.#field;
    // The field may have been taken out of the page while the dialog was open; then nothing is
    // written.
    if (field?.isConnected && isColour(this.#colour)) {
      field.value = this.#colour;
      // Setting `value` from a script fires no events, so listeners would miss the change. They
      // are sent in the order in which a browser sends them.
      for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
    }
    this.#close();
  }

  /**
   * The `close` event comes only after the current task, so the focus is returned here directly.
   * The listener then finds no field and does nothing, unless the palette has been closed by other
   * means.
   */
  #close(): void {
    this.#dialog.close();
    this.#returnToField();
  }

  #returnToField(): void {
    // Cleared before focusing, so a second call has no field left to focus.
    const field = this.#field;
    this.#field = null;
    if (field?.isConnected) field.focus({ preventScroll: true });
  }
}
