import type { LabelTemplate } from '../../../contract/label-layout';
import type { LabelTemplatesHost } from '../services';
import { putTemplate, readTemplates, type TemplateRecord, writeTemplates } from './records';

/** What the page shows of the stored templates. */
interface Library {
  /** Null until the page that prints has set it up. */
  host: LabelTemplatesHost | null;
  /** Under which the shown templates are stored; empty while nobody's are. */
  key: string;
  contextKey: string;
  /** Nothing can be changed. */
  isLocked: boolean;
  chosenId: string;
  /** The default template, as text, that the page that prints knows of. */
  toldDefault: string;
}

export const library: Library = {
  host: null,
  key: '',
  contextKey: '',
  isLocked: true,
  chosenId: '',
  toldDefault: 'null',
};

export const storedTemplates = (): TemplateRecord => readTemplates(library.key);

export function chosenTemplate(): LabelTemplate | null {
  const { templates, defaultId } = storedTemplates();
  const wanted = [library.chosenId, defaultId].map((id) => templates.find((template) => template.id === id));
  return wanted.find(Boolean) ?? templates[0] ?? null;
}

/** Null when there is none; else a copy, as it was read. */
export function defaultTemplate(): LabelTemplate | null {
  if (!library.host) return null;
  const { templates, defaultId } = storedTemplates();
  return templates.find(({ id }) => id === defaultId) ?? null;
}

const defaultAsText = (): string => JSON.stringify(defaultTemplate());

/** For another user's templates: the page that prints begins anew, too. */
export function beginWithDefault(): void {
  library.toldDefault = defaultAsText();
}

/** Tells the page that prints when other labels come out from now on. */
export function tellDefault(): void {
  const before = library.toldDefault;
  library.toldDefault = defaultAsText();
  if (library.toldDefault !== before) library.host?.defaultChanged();
}

/** Fails when the device doesn't keep it. */
export function changeTemplates(change: (record: TemplateRecord) => TemplateRecord): void {
  writeTemplates(library.key, change(storedTemplates()));
  tellDefault();
}

export function saveTemplate(template: LabelTemplate): void {
  changeTemplates((record) => putTemplate(record, template));
  library.chosenId = template.id;
}
