/*
 * Has the server draw the chosen products in the layout it is given and returns the answer to the
 * caller. `page.preview` stays untouched, so what can be printed doesn't change.
 */
import type { LabelLayout } from '../../../contract/label-layout';
import type { LabelPreview } from '../../../contract/label-print';
import { compileProfileLayout } from '../printers-form/template-profile';
import { callLabelPrintApi } from '../workbench-state/api';
import { page } from '../workbench-state/page';
import { selectedCount } from '../workbench-state/selection';
import { chosenItems, requirePrintableChoice } from './chosen-items';
import { copiesForAll } from './copies';

/** The chosen products in a layout that is still being drawn. Nothing can be printed from it. */
export async function previewLayout(layout: LabelLayout): Promise<LabelPreview> {
  const { initialised, profile, products } = page;
  if (!initialised || !profile) throw new Error('请先设置打印机，再预览模板。');
  if (!products.result || selectedCount() === 0) throw new Error('请先在“打印价签”里勾选商品，再预览模板。');
  requirePrintableChoice();
  // Numbers of single products don't count here: with 2 in the field for all, a product with its
  // own 5 is still asked for with 2.
  const preview = await callLabelPrintApi('design_preview', {
    profile_id: profile.id,
    profile_version: profile.version,
    design_layout: compileProfileLayout(layout),
    items: await chosenItems(copiesForAll),
  });
  // Both marks have to be there: a missing one is `undefined` and fails as well.
  if (preview.is_reference !== true || preview.can_print !== false) throw new Error('参考预览结果无效，请重新预览');
  return preview;
}
