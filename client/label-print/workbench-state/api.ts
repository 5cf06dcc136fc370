import type { LabelLayout } from '../../../contract/label-layout';
import {
  type BatchPreview,
  type BatchPreviewRequest,
  type BatchSubmitRequest,
  type DesignPreviewRequest,
  type EditorJobRequest,
  type ItemConfirmation,
  type LabelPreview,
  type LabelPrintBatch,
  type LabelPrintJob,
  type LabelPrintScope,
  type LabelProductPage,
  type LabelSelection,
  labelPrintPath,
  type PageConfirmation,
  type PaperConfirmation,
  type PresetRequest,
  type PreviewRequest,
  type PrinterProfile,
  type PrintTarget,
  type ProfileSave,
  labelPrintPaths as paths,
  type ReprintRequest,
  type SelectionRequest,
  type SubmitRequest,
  type TemplateKind,
} from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { holdPage, labelDatabase } from './context';

interface OfJob {
  job_id: Id;
}

interface OfBatch {
  batch_id: Id;
}
type OfGroup = OfBatch & { template_kind: TemplateKind };

/** What each action is asked with, and what it answers. */
interface Actions {
  scope: [object, LabelPrintScope];
  targets: [object, { targets?: PrintTarget[] }];
  profiles: [object, { profiles?: PrinterProfile[] }];
  categories: [object, { categories?: { code: string; name: string }[] }];
  products: [Record<string, string | number | boolean | null>, LabelProductPage];
  selection: [SelectionRequest, { items: LabelSelection[] }];
  save_profile: [ProfileSave, PrinterProfile];
  preview: [PreviewRequest, LabelPreview];
  design_preview: [DesignPreviewRequest, LabelPreview];
  submit: [SubmitRequest, LabelPrintJob];
  get: [OfJob, LabelPrintJob];
  job_preview: [OfJob, LabelPreview];
  dispatch: [OfJob, LabelPrintJob];
  confirm: [OfJob & ItemConfirmation, LabelPrintJob];
  confirm_page: [OfJob & PageConfirmation & { page_id: Id }, LabelPrintJob];
  confirm_paper: [OfJob & PaperConfirmation, LabelPrintJob];
  reprint: [OfJob & ReprintRequest, LabelPrintJob];
  mobile_preset: [PresetRequest, LabelLayout];
  batch_preview: [BatchPreviewRequest, BatchPreview];
  batch_submit: [BatchSubmitRequest, LabelPrintBatch];
  batch_get: [OfBatch, LabelPrintBatch];
  batch_prepare: [OfGroup, LabelPrintBatch];
  batch_abandon: [OfGroup, LabelPrintBatch];
  editor_job: [EditorJobRequest, LabelPrintJob];
}

type LabelAction = keyof Actions;
type Sent = Readonly<Record<string, unknown>>;

interface Route {
  method: 'GET' | 'POST' | 'PUT';
  path: string;
  /** Parameters that the path carries. */
  inPath?: string[];
  /** Where the usual time for an answer isn't enough. */
  limitMs?: number;
}

const read = (path: string): Route => ({ method: 'GET', path });
const write = (path: string): Route => ({ method: 'POST', path });
const ofJob = (route: Route): Route => ({ ...route, inPath: ['job_id'] });
/** Five hundred pictures take their time over a slow line. */
const withPictures = (route: Route): Route => ({ ...route, limitMs: 120_000 });
const ofGroup = (route: Route): Route => ({ ...route, inPath: ['batch_id', 'template_kind'] });

const routes: { readonly [action in LabelAction]: Route } = {
  scope: read(paths.scope),
  targets: read(paths.targets),
  profiles: read(paths.profiles),
  categories: read(paths.categories),
  products: read(paths.products),
  selection: write(paths.selection),
  save_profile: { method: 'PUT', path: paths.profiles },
  preview: withPictures(write(paths.preview)),
  design_preview: withPictures(write(paths.design_preview)),
  submit: write(paths.submit),
  get: ofJob(read(paths.get)),
  job_preview: withPictures(ofJob(read(paths.job_preview))),
  dispatch: ofJob(write(paths.dispatch)),
  confirm: ofJob(write(paths.confirm)),
  confirm_page: { ...write(paths.confirm_page), inPath: ['job_id', 'page_id'] },
  confirm_paper: ofJob(write(paths.confirm_paper)),
  reprint: ofJob(write(paths.reprint)),
  mobile_preset: write(paths.mobile_preset),
  batch_preview: withPictures(write(paths.batch_preview)),
  batch_submit: write(paths.batch_submit),
  batch_get: { ...read(paths.batch_get), inPath: ['batch_id'] },
  // Products that have changed since are drawn anew.
  batch_prepare: withPictures(ofGroup(write(paths.batch_prepare))),
  batch_abandon: ofGroup(write(paths.batch_abandon)),
  editor_job: write(paths.editor_job),
};

export const noDatabase = '还没有选择商品数据库，请先连接数据库。';
const scopeChanged = '用户或商品数据库已改变，刚才的操作没有采用，请重新操作。';

function addressOf({ path, inPath = [] }: Route, parameters: Sent): string {
  const filled = inPath.reduce(
    (text, name) => text.replace(`:${name}`, encodeURIComponent(`${parameters[name]}`)),
    path,
  );
  if (path !== paths.products) return `${labelPrintPath}${filled}`;
  const given = Object.entries(parameters).flatMap(([name, value]) => (value === null ? [] : [[name, `${value}`]]));
  return `${labelPrintPath}${filled}?${new URLSearchParams(given)}`;
}

function send(route: Route, parameters: Sent): Promise<unknown> {
  const database = labelDatabase();
  const bridge = window.LumatraAppBridge;
  if (!database || !bridge) throw new Error(noDatabase);
  const rest = Object.entries(parameters).filter(([name]) => !route.inPath?.includes(name));
  // Nothing else can be pressed meanwhile.
  return withinAnswerLimit(
    (signal) =>
      bridge.api(addressOf(route, parameters), {
        method: route.method,
        headers: { 'Content-Type': 'application/json', 'x-lumatra-database-resource': database },
        ...(route.method === 'GET' ? {} : { body: JSON.stringify(Object.fromEntries(rest)) }),
        signal,
      }),
    route.limitMs,
  );
}

/** Everything that printing asks the server. An answer that comes after a change of account or database is refused. */
export async function callLabelPrintApi<Action extends LabelAction>(
  action: Action,
  parameters: Actions[Action][0] = {},
): Promise<Actions[Action][1]> {
  const isCurrent = holdPage();
  const staffPage = window.VarnoEmployeeLabels;
  const reply = await (staffPage
    ? staffPage.api(action, { ...parameters }, labelDatabase())
    : send(routes[action], { ...parameters }));
  if (!isCurrent()) throw new Error(scopeChanged);
  return reply as Actions[Action][1];
}
