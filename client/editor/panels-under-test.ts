import { editorForm } from '../core/navigation/product-editor';
import '../ui/look/base.css';
import type { ApiOptions } from '../core/requests/options';
import type { Services } from '../core/services';
import { state } from '../core/state';
import { element, pretendHost } from '../ui/page-under-test';
import { openForm } from './form-under-test';
import { startProductPanels } from './start-panels';
import { editorState } from './state';

export const barcode = '7790000000017';

/**
 * One call to the api, still waiting. Both methods return settled(), so a test that awaits them
 * goes on after the promise callbacks that were waiting for the reply.
 */
export interface OpenRequest {
  path: string;
  options: ApiOptions;
  answer(reply: unknown): Promise<void>;
  fail(error: Error): Promise<void>;
}

export interface PanelsUnderTest {
  said: string[];
  requests: OpenRequest[];
  /** The database and account of the moment. */
  scope: { resourceId: string };
}

/**
 * Taken when the module loads, so that a clock faked later in a test doesn't stop it. It is bound
 * because setTimeout must be called on the window.
 */
const realTimeout = window.setTimeout.bind(window);
/** After everything that waited for a reply, also while the clock stands. */
export const settled = (): Promise<void> => new Promise((done) => realTimeout(done));

/** For tests: the editor open on a product, with what it tells about it; requests are answered when told. */
export function openPanels(host = '', answers: Partial<Services> = {}): PanelsUnderTest {
  pretendHost(host);
  const bridge = host.startsWith('VarnoAndroid') ? { getProductBackupStatus: () => '{}' } : undefined;
  // Assigned even when undefined, so that the bridge of an earlier test doesn't stay on the
  // window.
  Object.assign(window, { VarnoAndroid: bridge });
  const requests: OpenRequest[] = [];
  const scope = { resourceId: '7' };
  const api = <T>(path: string, options: ApiOptions = {}): Promise<T> =>
    new Promise((resolve, reject) => {
      requests.push({
        path,
        options,
        answer: (reply) => {
          resolve(reply as T);
          return settled();
        },
        fail: (error) => {
          reject(error);
          return settled();
        },
      });
    });
  const { said } = openForm('edit', {
    api,
    // This and the scope below read resourceId at the time of the call: a test that changes
    // scope.resourceId moves both to another database.
    posProductMetadataCacheKey: () => scope.resourceId,
    currentDatabaseBackupScope: () => ({
      accountId: '1',
      resourceId: scope.resourceId,
      deviceId: '',
      permissionKey: '',
      authorized: true,
      android: bridge !== undefined,
    }),
    cancelPosEditorMobileAlignment: () => {},
    cancelPosEditorStepScroll: () => {},
    ...answers,
  });
  Object.assign(state, editorState);
  startProductPanels();
  return { said, requests, scope };
}

/** The editor turns to this product, without reading it. */
export function showProduct(code: string, mode = 'edit'): void {
  // Just the data attributes change and no event is sent, so a panel notices only if it watches
  // them or is told separately.
  const form = editorForm();
  if (form) Object.assign(form.dataset, { barcode: code, mode });
}

export const text = (selector: string): string => element(selector).textContent.replace(/\s+/g, ' ').trim();
export const isShown = (selector: string): boolean => element(selector).checkVisibility();

export function choose(selector: string, value: string): void {
  const field = element<HTMLSelectElement | HTMLInputElement>(selector);
  // Only change is sent, no input event; a listener for input alone won't hear it.
  field.value = value;
  field.dispatchEvent(new Event('change', { bubbles: true }));
}
