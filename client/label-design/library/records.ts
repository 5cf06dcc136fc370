import type { LabelTemplate } from '../../../contract/label-layout';
import type { LabelPrintScope } from '../../../contract/label-print';
import { isRecord } from '../../core/json-record';
import { keepText } from '../../core/kept-texts';
import { readJson } from '../../core/storage';

/** What this device keeps of one user's templates for one database. */
export interface TemplateRecord {
  templates: readonly LabelTemplate[];
  /** Empty while labels are printed without a template. */
  defaultId: string;
}

type Owner = Pick<LabelPrintScope, 'author_kind' | 'actor_key' | 'resource_id'>;

/** Empty while it isn't known whose templates they are. */
export function templatesKey(scope: Owner | null): string {
  const owner = [scope?.author_kind, scope?.actor_key, scope?.resource_id];
  return owner.every(Boolean) ? `varno-label-templates-v2:${JSON.stringify(owner)}` : '';
}

const sizes = ['width', 'height', 'margin', 'nameFont', 'priceFont', 'specFont'];

const isTemplate = (value: unknown): value is LabelTemplate =>
  isRecord(value) &&
  typeof value.id === 'string' &&
  typeof value.name === 'string' &&
  sizes.every((size) => typeof value[size] === 'number') &&
  (value.design_layout === undefined || (isRecord(value.design_layout) && Array.isArray(value.design_layout.objects)));

/** Read anew each time: another window may have changed them. What is no template is left out. */
export function readTemplates(key: string): TemplateRecord {
  const stored = key ? readJson(key) : null;
  if (!isRecord(stored) || !Array.isArray(stored.templates)) return { templates: [], defaultId: '' };
  const templates = stored.templates.filter(isTemplate);
  const isDefault = ({ id }: LabelTemplate): boolean => id === stored.default_id;
  return { templates, defaultId: templates.find(isDefault)?.id ?? '' };
}

const notKept = '模板没有保存：这台设备的存储空间不足，请删除不用的模板后重试。';

/** Fails when the device doesn't keep them. */
export function writeTemplates(key: string, { templates, defaultId }: TemplateRecord): void {
  const text = JSON.stringify({ version: 2, default_id: defaultId, templates });
  if (!key || !keepText(key, text)) throw new Error(notKept);
}

/** Changes are made in what is stored now, so that those of another window aren't lost. */
export const putTemplate = ({ templates, defaultId }: TemplateRecord, template: LabelTemplate): TemplateRecord => ({
  templates: templates.some(({ id }) => id === template.id)
    ? templates.map((other) => (other.id === template.id ? template : other))
    : [...templates, template],
  // The first one is there to be printed with.
  defaultId: defaultId || template.id,
});

/** The default template stays: printers would go on with it all the same. */
export const withoutTemplate = ({ templates, defaultId }: TemplateRecord, id: string): TemplateRecord => ({
  templates: id === defaultId ? templates : templates.filter((template) => template.id !== id),
  defaultId,
});
