/*
 * Publishes the library on `window` and follows the page that prints: `init` hands over the host
 * and sets up the listeners, then `refresh` tells whose templates to show and whether they are
 * locked. Until there is a host, `refresh` does nothing.
 */
import type { LabelPrintScope } from '../../../contract/label-print';
import { closeDesigner } from '../designer/session';
import type { LabelTemplatesHost } from '../services';
import { startChanging } from './changing';
import { closeSizes, startCreating } from './creating';
import { beginWithDefault, defaultTemplate, library, tellDefault } from './library';
import { renderTemplates, showLock } from './list';
import { templatesKey } from './records';

function init(host: LabelTemplatesHost): void {
  const isNew = library.host === null;
  library.host = host;
  // A second call only exchanges the host; listeners added twice would do everything twice.
  if (!isNew) return;
  startCreating();
  startChanging();
  window.addEventListener('storage', ({ key }) => {
    // The key is null when the whole storage was cleared, which concerns these templates as well.
    if (key !== null && key !== library.key) return;
    renderTemplates();
    tellDefault();
  });
  renderTemplates();
}

/** A page that prints locks the library; what is being drawn in the designer stays, and is saved afterwards. */
function refresh(scope: LabelPrintScope | null, isLocked: boolean): void {
  const { host } = library;
  if (!host) return;
  const [key, contextKey] = [templatesKey(scope), host.contextKey()];
  const isSame = key === library.key && contextKey === library.contextKey;
  if (isSame && isLocked === library.isLocked) return;
  // Must come before the steps below, which read the templates under the new key.
  Object.assign(library, { key, contextKey, isLocked });
  if (isSame) {
    showLock();
    return;
  }
  library.chosenId = '';
  closeSizes();
  closeDesigner();
  beginWithDefault();
  renderTemplates();
}

export function publishTemplates(): void {
  window.VarnoLabelTemplates = { init, refresh, getDefault: defaultTemplate };
}
