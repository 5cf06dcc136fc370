/*
 * Sends each printing action to the server and hands back its answer typed by the Actions table.
 * callLabelPrintApi remembers the page's state, asks through the staff page's own api if there is
 * one and otherwise through send, and compares the state again before the answer is let out. send
 * takes method, address, body and time limit from labelRequest and needs both a database and the
 * app's bridge.
 */
import type { LabelLayout } from '../../../contract/label-layout';
import type {
  BatchPreview,
  BatchPreviewRequest,
  BatchSubmitRequest,
  DesignPreviewRequest,
  EditorJobRequest,
  ItemConfirmation,
  LabelPreview,
  LabelPrintBatch,
  LabelPrintJob,
  LabelPrintScope,
  LabelProductPage,
  LabelSelection,
  PageConfirmation,
  PaperConfirmation,
  PresetRequest,
  PreviewRequest,
  PrinterProfile,
  PrintTarget,
  ProfileSave,
  ReprintRequest,
  SelectionRequest,
  SubmitRequest,
  TemplateKind,
} from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { holdPage, labelDatabase } from './context';
import { type LabelParameters, labelRequest } from './routes';

interface OfJob {
  job_id: Id;
}

interface OfBatch {
  batch_id: Id;
}
/**
 * The path carries both, so these actions are sent with an empty object as their body.
 */
type OfGroup = OfBatch & { template_kind: TemplateKind };

/** What each action is asked with, and what it answers. */
interface Actions {
  /**
   * In each pair the parameters come first and the answer second.
   */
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

/**
 * Each of these names needs a route as well, because send passes it to labelRequest.
 */
type LabelAction = keyof Actions;

export const noDatabase = '还没有选择商品数据库，请先连接数据库。';
const scopeChanged = '用户或商品数据库已改变，刚才的操作没有采用，请重新操作。';

function send(action: LabelAction, parameters: LabelParameters): Promise<unknown> {
  const database = labelDatabase();
  const bridge = window.LumatraAppBridge;
  // Thrown before anything is sent; callers of callLabelPrintApi get it as a rejection.
  if (!database || !bridge) throw new Error(noDatabase);
  const { method, path, body, limitMs, onlyAsks } = labelRequest(action, parameters);
  return bridge.api(path, {
    method,
    headers: { 'Content-Type': 'application/json', 'x-lumatra-database-resource': database },
    ...(body && { body: JSON.stringify(body) }),
    answerLimitMs: limitMs,
    changesNothing: onlyAsks,
  });
}

/** Everything that printing asks the server. An answer that comes after a change of account or database is refused. */
export async function callLabelPrintApi<Action extends LabelAction>(
  action: Action,
  parameters: Actions[Action][0] = {},
): Promise<Actions[Action][1]> {
  // Taken before the question goes out; taken after the wait, it would compare the new state with
  // itself.
  const isCurrent = holdPage();
  const staffPage = window.VarnoEmployeeLabels;
  const reply = await (staffPage
    ? staffPage.api(action, { ...parameters }, labelDatabase())
    : send(action, { ...parameters }));
  // The server may have carried out the action by now: refusing the answer undoes nothing there.
  if (!isCurrent()) throw new Error(scopeChanged);
  // A cast for the compiler; the shape of the reply isn't checked.
  return reply as Actions[Action][1];
}
