import type { LabelPrintScope, PrinterProfile } from '../../../contract/label-print';
import { areaReady } from '../../core/later-areas';
import { services } from '../../core/services';
import type { StandbySnapshot } from '../phone-port/actions';
import type { EditorPrintContext } from '../services';
import { callLabelPrintApi } from '../workbench-state/api';
import { accountContext, currentContextKey, holdPage } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import { ensureBuiltinDefaultPrinter } from './builtin-printer';

const freshMs = 30_000;
const changed = '用户或商品数据库已改变，请重新加载';

interface Preparation {
  readonly generation: number;
  readonly key: string;
}

/** Printers that were set up on the page since then are missing in it. */
let prepared: (Preparation & { readonly context: EditorPrintContext; readonly onPage: PrinterProfile[] }) | null = null;
let preparing: (Preparation & { readonly context: Promise<EditorPrintContext> }) | null = null;

const isPresent = (preparation: Preparation): boolean =>
  preparation.generation === page.generation && preparation.key === page.contextKey;

type Printers = Pick<EditorPrintContext, 'scope' | 'profiles'>;

/** What the phone's app kept of the last answer spares two requests. */
function fromSnapshot(snapshot: StandbySnapshot | null | undefined): Printers | null {
  if (!snapshot?.scope?.can_print || !Array.isArray(snapshot.profiles)) return null;
  return snapshot.scope.resource_id === accountContext().resource_id ? snapshot : null;
}

async function readPrinters(): Promise<Printers> {
  const [scope, { profiles }] = await Promise.all([callLabelPrintApi('scope'), callLabelPrintApi('profiles')]);
  return { scope, profiles: profiles ?? [] };
}

/** The whole page goes by it from now on, not only this print. */
function adoptScope(scope: LabelPrintScope): void {
  page.scope = scope;
  window.VarnoLabelTemplates?.refresh(scope, false);
}

/** Known to the page too, once it has loaded the others. */
function shareProfile(profile: PrinterProfile | null): void {
  if (!profile || !page.initialised || page.profiles.some(({ id }) => id === profile.id)) return;
  page.profiles.push(profile);
  services.renderPrinterList();
}

async function prepare(snapshot?: Promise<StandbySnapshot | null>): Promise<EditorPrintContext> {
  const isCurrent = holdPage();
  const check = () => {
    if (!isCurrent()) throw new Error(changed);
  };
  // Its templates say what a label looks like.
  await areaReady('label-design').catch(() => {});
  const { scope, profiles } = fromSnapshot(await snapshot) ?? (await readPrinters());
  check();
  adoptScope(scope);
  const context = { key: page.contextKey, at: Date.now(), scope, profiles: [...profiles] };
  shareProfile(await ensureBuiltinDefaultPrinter(scope, context.profiles));
  check();
  return context;
}

/** What a label from the editor is printed with, read ahead and kept for half a minute. */
export async function prepareEditorPrint(snapshot?: Promise<StandbySnapshot | null>): Promise<EditorPrintContext> {
  if (currentContextKey() !== page.contextKey) services.adoptLabelContext();
  const isFresh = prepared?.onPage === page.profiles && Date.now() - prepared.context.at < freshMs;
  if (prepared && isFresh && isPresent(prepared)) return prepared.context;
  if (preparing && isPresent(preparing)) return preparing.context;
  const { generation, contextKey: key } = page;
  const own = { generation, key, context: prepare(snapshot) };
  preparing = own;
  try {
    const context = await own.context;
    prepared = { generation, key, context, onPage: page.profiles };
    return context;
  } finally {
    if (preparing === own) preparing = null;
  }
}
