import { frameStyles, type LabelLayout } from '../../../contract/label-layout';
import type { PrinterProfile, ProfileDraft } from '../../../contract/label-print';
import { canonicalJson } from '../../core/offline/lease-signature';
import { page } from '../workbench-state/page';
import { adoptProfile, readProfile, saveProfile } from './shared-profiles';
import { fontsOfTemplate, paperOfTemplate } from './template-settings';

const noDesigner = '这个模板要用价签设计器处理后才能打印，请刷新页面后重试。';

/** The layout as printers can print it. */
export function compileProfileLayout(layout: LabelLayout): LabelLayout {
  const { VarnoLabelDesigner: designer } = window;
  if (designer) return designer.compileForPrint(layout);
  const isFramed = layout.objects.some(
    (object) => (object.type === 'text' || object.type === 'field') && frameStyles.some((style) => object[style]),
  );
  if (isFramed) throw new Error(noDesigner);
  return structuredClone(layout);
}

type LabelSettings = Pick<ProfileDraft, 'paper' | 'fonts' | 'design_layout'>;

const settingsOf = ({ paper, fonts, design_layout }: PrinterProfile): LabelSettings => ({
  paper,
  fonts,
  design_layout,
});

function settingsOfDefault(stored: PrinterProfile): LabelSettings | null {
  const template = window.VarnoLabelTemplates?.getDefault();
  if (!template) return null;
  const { design_layout: layout } = template;
  return {
    paper: paperOfTemplate(template, stored),
    fonts: fontsOfTemplate(template),
    design_layout: layout && compileProfileLayout(layout),
  };
}

const asText = ({ paper, fonts, design_layout }: LabelSettings): string =>
  canonicalJson([paper, fonts, design_layout ?? null]);

/** The printer as it prints this device's default template; the same record when it does so already. */
export function withDefaultTemplate(stored: PrinterProfile): PrinterProfile {
  const own = settingsOfDefault(stored);
  return !own || asText(own) === asText(stored) ? stored : { ...stored, ...own };
}

/**
 * Before every preview: the chosen printer prints what this device prints with, its default template or the one that was
 * taken for once, whatever other devices have made of it meanwhile.
 */
export async function syncDefaultTemplateProfile(): Promise<void> {
  const { profile: before, temporaryTemplate } = page;
  const stored = before && (await readProfile(before.id));
  if (!stored) return;
  const own = temporaryTemplate ? settingsOf(before) : settingsOfDefault(stored);
  const isSame = !own || asText(own) === asText(stored);
  const current = isSame ? stored : await saveProfile({ ...stored, ...own }, stored.version);
  if (current.version !== before.version) adoptProfile(current);
}
