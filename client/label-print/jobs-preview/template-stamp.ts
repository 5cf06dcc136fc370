import { page } from '../workbench-state/page';

export const templateChanged = '默认模板已变化，请重新预览。';

/** The default template as text: labels that were previewed with another one aren't printed. */
export const templateStamp = (): string | null =>
  page.temporaryTemplate ? null : JSON.stringify(window.VarnoLabelTemplates?.getDefault() ?? null);
