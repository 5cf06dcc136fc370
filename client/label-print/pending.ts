/*
 * Answers for label printing until the labels area is there. Calls that do something wait for the
 * area, look at window again and go on to the object that has taken this one's place, so even a
 * caller that kept an early reference gets through. Questions that need an answer at once say that
 * nothing is connected or waiting.
 */
import { isAndroidApp } from '../core/host/mode';
import { areaReady } from '../core/later-areas';
import type { BluetoothSaveRoute, LabelPrinting, StagedPrintOutbox } from './services';

const notLoaded = '打印没有加载成功，请刷新页面后重试。';

/** Until the area is there, nobody knows of a printer; whoever prints waits for it. */
async function printing(): Promise<LabelPrinting> {
  await areaReady('labels');
  const { VarnoLabelPrinting: present } = window;
  // If the area came but published nothing, window still holds this very object. Calling it would
  // lead back here without end, so it counts as not loaded.
  if (!present || present === pending) throw new Error(notLoaded);
  return present;
}

const pending: LabelPrinting = {
  editorConnection: async () => ({ connected: false }),
  prepareEditorPrint: async (known) => (await printing()).prepareEditorPrint(known),
  printEditorProduct: async (...details) => (await printing()).printEditorProduct(...details),
  immediateCall: async (...details) => (await printing()).immediateCall(...details),
  hasPendingOutput: () => false,
  open: async () => (await printing()).open(),
  takeScan: () => false,
  leave: () => {},
};

/** The phone's saves of yesterday come through while the page still starts. */
async function outbox(): Promise<StagedPrintOutbox> {
  await areaReady('labels');
  const { VarnoStagedPrintOutbox: present } = window;
  if (!present || present === pendingOutbox) throw new Error(notLoaded);
  return present;
}

const pendingOutbox: StagedPrintOutbox = {
  register: async (print) => (await outbox()).register(print),
  complete: async (...details) => (await outbox()).complete(...details),
  enqueue: async (...details) => (await outbox()).enqueue(...details),
  // These don't wait for the area: they ask for no result.
  resume: () => {},
  refresh: async () => {},
  hasPendingOutput: () => false,
};

const pendingRoute: BluetoothSaveRoute = {
  async saved(...details) {
    // Without it the label stays on the computer's list, where somebody finds it.
    await areaReady('labels').catch(() => {});
    const { VarnoBluetoothSaveRoute: present } = window;
    // Unlike outbox(), this doesn't throw when nothing has taken its place: the caller gets null
    // and the save isn't disturbed.
    return present === pendingRoute ? null : present?.saved(...details);
  },
  retryPending: async () => {},
};

export function publishLabelPrintPending(): void {
  window.VarnoLabelPrinting = pending;
  // On other hosts the next two stay unset, so their users must allow for undefined.
  if (!isAndroidApp()) return;
  window.VarnoStagedPrintOutbox = pendingOutbox;
  window.VarnoBluetoothSaveRoute = pendingRoute;
}
