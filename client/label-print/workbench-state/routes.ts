import { labelPrintPath, labelPrintPaths as paths, phonePrintPaths as phonePaths } from '../../../contract/label-print';

/** How each action of printing is asked, by whomever: the page, the phone's own program, or the server for its staff. */

interface Route {
  method: 'GET' | 'POST' | 'PUT';
  path: string;
  /** Parameters that the path carries. */
  inPath?: string[];
  /** Where the usual time for an answer isn't enough. */
  limitMs?: number;
  /** Nothing is stored by it, although it carries a body. */
  onlyAsks?: true;
}

const read = (path: string): Route => ({ method: 'GET', path });
const write = (path: string): Route => ({ method: 'POST', path });
const ask = (path: string): Route => ({ method: 'POST', path, onlyAsks: true });
const ofJob = (route: Route): Route => ({ ...route, inPath: ['job_id'] });
/** Five hundred pictures take their time over a slow line. */
const withPictures = (route: Route): Route => ({ ...route, limitMs: 120_000 });
const ofGroup = (route: Route): Route => ({ ...route, inPath: ['batch_id', 'template_kind'] });

const routes = {
  scope: read(paths.scope),
  targets: read(paths.targets),
  profiles: read(paths.profiles),
  categories: read(paths.categories),
  products: read(paths.products),
  selection: ask(paths.selection),
  save_profile: { method: 'PUT', path: paths.profiles },
  preview: withPictures(ask(paths.preview)),
  design_preview: withPictures(ask(paths.design_preview)),
  submit: write(paths.submit),
  get: ofJob(read(paths.get)),
  job_preview: withPictures(ofJob(read(paths.job_preview))),
  dispatch: ofJob(write(paths.dispatch)),
  confirm: ofJob(write(paths.confirm)),
  confirm_page: { ...write(paths.confirm_page), inPath: ['job_id', 'page_id'] },
  confirm_paper: ofJob(write(paths.confirm_paper)),
  reprint: ofJob(write(paths.reprint)),
  mobile_preset: write(paths.mobile_preset),
  batch_preview: withPictures(ask(paths.batch_preview)),
  batch_submit: write(paths.batch_submit),
  batch_get: { ...read(paths.batch_get), inPath: ['batch_id'] },
  // Products that have changed since are drawn anew.
  batch_prepare: withPictures(ofGroup(write(paths.batch_prepare))),
  batch_abandon: ofGroup(write(paths.batch_abandon)),
  editor_job: write(paths.editor_job),
  // Of the phone's own program.
  phone_take: ofJob(write(phonePaths.take)),
  phone_result: ofJob(write(phonePaths.result)),
  immediate_context: { ...read(phonePaths.immediateContext), inPath: ['barcode'] },
  immediate_report: write(phonePaths.immediateReport),
} satisfies Record<string, Route>;

export type LabelOperation = keyof typeof routes;
export type LabelParameters = Readonly<Record<string, unknown>>;

export const isLabelOperation = (name: string): name is LabelOperation => Object.hasOwn(routes, name);

export interface LabelRequest {
  method: Route['method'];
  /** With the parameters that belong there. */
  path: string;
  /** Undefined for a read. */
  body: LabelParameters | undefined;
  limitMs: number | undefined;
  onlyAsks: true | undefined;
}

export function labelRequest(operation: LabelOperation, parameters: LabelParameters): LabelRequest {
  const route: Route = routes[operation];
  const { method, inPath = [], limitMs, onlyAsks } = route;
  const rest = Object.entries(parameters).filter(([name]) => !inPath.includes(name));
  return {
    method,
    path: addressOf(route, parameters),
    body: method === 'GET' ? undefined : Object.fromEntries(rest),
    limitMs,
    onlyAsks,
  };
}

function addressOf({ path, inPath = [] }: Route, parameters: LabelParameters): string {
  const filled = inPath.reduce(
    (text, name) => text.replace(`:${name}`, encodeURIComponent(`${parameters[name]}`)),
    path,
  );
  if (path !== paths.products) return `${labelPrintPath}${filled}`;
  const given = Object.entries(parameters).flatMap(([name, value]) => (value === null ? [] : [[name, `${value}`]]));
  return `${labelPrintPath}${filled}?${new URLSearchParams(Object.fromEntries(given))}`;
}
