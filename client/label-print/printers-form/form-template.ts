/*
 * Puts the default label template into the printer form and hides the fields that a template
 * decides. While page.temporaryTemplate is set, the default counts as absent and the layout in
 * page.designLayout stands for the template. Taking the default replaces that layout and fills the
 * fields; showing it changes no settings, so it can be repeated after every change.
 */
import type { LabelLayout } from '../../../contract/label-layout';
import { $, setOptionalTextContent } from '../../core/dom';
import { fillPrinterForm, formValues } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { formTexts } from './form';
import { paperIn } from './form-checks';
import { sizeText } from './sizes';
import { fontsOfTemplate, isSheet, paperOfTemplate } from './template-settings';

/** Labels are printed by it unless another one was taken for once. */
const defaultTemplate = () => (page.temporaryTemplate ? null : (window.VarnoLabelTemplates?.getDefault() ?? null));

export const isByDefaultTemplate = (): boolean => defaultTemplate() !== null;

/** The printer that is being set up begins with it. */
export function takeDefaultTemplate(): void {
  const template = defaultTemplate();
  // Has to be read before page.designLayout is replaced: from the former layout paperOfTemplate
  // sees that the printer held a sheet, and gives a roll its gap of 2 mm again.
  const onPrinter = { paper: paperIn(formTexts()), ...(page.designLayout && { design_layout: page.designLayout }) };
  // A copy, so that work on the page's layout doesn't reach the template. Without a default
  // template this clears the layout and the fields stay as they are.
  page.designLayout = structuredClone(template?.design_layout ?? null);
  if (!template) return;
  const paper = paperOfTemplate(template, onPrinter);
  const values = Object.entries(formValues({ paper, fonts: fontsOfTemplate(template) }));
  // What nobody has filled in yet stays so.
  fillPrinterForm(Object.fromEntries(values.filter(([, value]) => !Number.isNaN(value))));
}

/**
 * The size is that of one label, not of the paper; a sheet of 8 rows and 3 columns adds that it
 * holds 24.
 */
function sizeOf(layout: LabelLayout): string {
  const { label, grid } = layout;
  return isSheet(layout) ? `${sizeText(label)}，每张纸 ${grid.rows * grid.columns} 个` : sizeText(label);
}

/** What the template says of the label isn't asked here, too. */
export function showTemplate(): void {
  const template = defaultTemplate();
  // A default template without a layout doesn't fall back to the page's layout: the size line
  // stays empty, yet the template still counts as the one that decides.
  const layout = template ? template.design_layout : page.designLayout;
  const isByTemplate = Boolean(template ?? layout);
  for (const part of document.querySelectorAll<HTMLElement>('#lpPrintSettings [data-own-label]'))
    part.hidden = isByTemplate;
  const rollSettings = $('#lpRollSettings');
  if (rollSettings) rollSettings.hidden = isSheet(layout);
  const place = $('#lpByTemplate');
  if (place) place.hidden = !isByTemplate;
  setOptionalTextContent('lpTemplateName', template ? `按默认模板“${template.name}”打印` : '按套用的模板打印');
  setOptionalTextContent('lpTemplateSize', layout ? sizeOf(layout) : '');
  setOptionalTextContent('lpOtherTemplate', template ? '更换模板' : '不用这个模板');
}
