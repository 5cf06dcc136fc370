/*
 * Has the host draw the open layout and lists the pictures in a dialog. Drawing takes time, so the
 * design and its layout are remembered beforehand and compared by identity afterwards. A result
 * for a design no longer open is dropped, and one for an older layout becomes a message.
 */
import type { LabelPreview } from '../../../contract/label-print';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { setWorking } from '../../ui/working-button';
import { openDesign, tellDesigner } from '../design/design';
import type { LabelTemplatesHost } from '../services';

/**
 * Empty text doesn't match, so an item without a picture gets no broken image.
 */
const base64 = /^[A-Za-z0-9+/]+={0,2}$/;

const picture = (png: string): Markup | false =>
  base64.test(png) && html`<img src="data:image/png;base64,${png}" alt="">`;

const labels = ({ items = [], pages = [] }: LabelPreview): Markup[] => [
  ...items.map(
    ({ product, png_base64, error }) =>
      html`<li>${picture(png_base64)}<b>${product.name}</b>${error && html`<span class="bad">${error}</span>`}</li>`,
  ),
  ...pages.map(({ png_base64 }, place) => html`<li>${picture(png_base64)}<b>第 ${place + 1} 张纸</b></li>`),
];

const place = (): HTMLDialogElement | null => $('#designerPreview');

/** The products that are chosen for printing, in the layout as it is now. */
export async function showReferencePreview(host: LabelTemplatesHost | null): Promise<void> {
  const design = openDesign();
  if (!design || !host) return;
  const layout = design.history.present;
  const key = $<HTMLButtonElement>('[data-designer-do="preview"]');
  setWorking(key, true);
  tellDesigner('');
  try {
    // The host works on a copy, so that nothing it does can reach the history.
    const preview = await host.previewLayout(structuredClone(layout));
    if (openDesign() !== design) return;
    if (design.history.present !== layout) throw new Error('刚才又有改动，请重新预览。');
    setHtml($('#designerPreview ul'), html`${labels(preview)}`);
    place()?.showModal();
  } catch (error) {
    // An error of a design that has been left isn't told in the next one.
    if (openDesign() === design) tellDesigner(errorMessage(error));
  } finally {
    setWorking(key, false);
  }
}

export const closeReferencePreview = (): void => place()?.close();
