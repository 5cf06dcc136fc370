import { type TemplateKind, templateKinds } from '../../../contract/label-print';
import { $, html, type Markup } from '../../core/dom';
import { page } from '../workbench-state/page';
import { isSelected } from '../workbench-state/selection';

/** A phone prints several kinds of labels in one batch. */

const kindNames: Readonly<Record<TemplateKind, string>> = {
  normal: '普通',
  promo: '带图促销',
  promo_plain: '无图促销',
};

/** "带图促销价签"; one that only the shop knows has its own name. */
export const labelName = (kind: TemplateKind): string => (kindNames[kind] ? `${kindNames[kind]}价签` : kind);

export const readKind = (text: unknown): TemplateKind => templateKinds.find((kind) => kind === text) ?? 'normal';

/** What every product gets that has no kind of its own. */
const kindForAll = (): TemplateKind => readKind($<HTMLSelectElement>('#lpBatchTemplateAll')?.value);

export const kindOf = (barcode: string): TemplateKind =>
  page.products.overrides.get(barcode)?.template_kind ?? kindForAll();

/** Every kind, the given one chosen. */
export const kindOptions = (chosen: TemplateKind): Markup =>
  html`${templateKinds.map(
    (kind) => html`<option value="${kind}"${kind === chosen && html` selected`}>${kindNames[kind]}</option>`,
  )}`;

/** Some chosen product gets another label than the ordinary one. */
export const hasSpecialKinds = (): boolean =>
  kindForAll() !== 'normal' ||
  [...page.products.overrides].some(([barcode, { template_kind = 'normal' }]) => {
    return template_kind !== 'normal' && isSelected(barcode);
  });
