import { purchasePaths, type SkuUnbound } from '../../contract/purchase';
import { connectionErrorText } from '../core/connection-errors';
import { showFailure } from '../core/requests/show-failure';
import { services } from '../core/services';
import { setWorking } from '../ui/working-button';

/** Controls of the purchase area that its lists draw anew all the time, each known by the mark that carries its id. */
const clicks: readonly (readonly [attribute: string, act: (id: string, button: HTMLButtonElement) => Promise<void>])[] =
  [
    ['data-delete-schedule', deleteSchedule],
    ['data-toggle-schedule', toggleSchedule],
    ['data-make-primary-binding', makeBindingPrimary],
    ['data-remove-binding', removeBinding],
  ];
const selector = clicks.map(([attribute]) => `[${attribute}]`).join();

export function startPurchaseClicks(): void {
  document.addEventListener('click', (event) => {
    const button = event.target instanceof Element ? event.target.closest<HTMLButtonElement>(selector) : null;
    if (!button) return;
    for (const [attribute, act] of clicks) {
      const id = button.getAttribute(attribute);
      if (id !== null) act(id, button).catch(showFailure);
    }
  });
}

/**
 * Until the list shows what has come of it: a second press would take a switch back. It's read anew also after a failure,
 * for the change may have been made, and only its answer lost. What fails there says nothing about the change.
 */
async function change(
  button: HTMLButtonElement,
  work: () => Promise<string>,
  readAnew: () => Promise<unknown>,
): Promise<void> {
  setWorking(button, true);
  try {
    const news = await work();
    services.notice(news);
    await readAnew().catch((error: unknown) =>
      services.notice(`${news}，但列表没有刷新：${connectionErrorText(error)}`, true),
    );
  } catch (error) {
    showFailure(error);
    await readAnew().catch(() => {});
  }
  setWorking(button, false);
}

async function deleteSchedule(id: string, button: HTMLButtonElement): Promise<void> {
  const confirmed = await services.showVarnoConfirm({
    icon: '删',
    title: '删除定时采集？',
    message: '到时间后不再自动采集，已经采集的价格会保留。',
    confirmText: '确认删除',
    focusCancel: true,
  });
  if (!confirmed) return;
  const remove = async () => {
    await services.api(`${purchasePaths.crawlerSchedules}/${encodeURIComponent(id)}`, { method: 'DELETE' });
    return '定时采集已删除';
  };
  await change(button, remove, services.loadSchedules);
}

function toggleSchedule(id: string, button: HTMLButtonElement): Promise<void> {
  const toggle = async () => {
    await services.api(`${purchasePaths.crawlerSchedules}/${encodeURIComponent(id)}/toggle`, {
      method: 'POST',
      // A browser may send a press twice when the line breaks: the second must not take it back.
      json: { enabled: button.dataset.enables === 'true' },
    });
    return '定时采集已切换';
  };
  return change(button, toggle, services.loadSchedules);
}

function makeBindingPrimary(id: string, button: HTMLButtonElement): Promise<void> {
  const makePrimary = async () => {
    await services.api(`${purchasePaths.skuBindings}/${encodeURIComponent(id)}/primary`, { method: 'POST' });
    return '已设为主条码';
  };
  return change(button, makePrimary, reloadBindings);
}

async function removeBinding(id: string, button: HTMLButtonElement): Promise<void> {
  const { bindingSku = '', bindingBarcode = '' } = button.dataset;
  const confirmed = await services.showVarnoConfirm({
    icon: '解',
    title: '解除条码绑定？',
    message: `供应商商品 ${bindingSku} 将不再对应条码 ${bindingBarcode}。`,
    confirmText: '确认解除',
    focusCancel: true,
  });
  if (!confirmed) return;
  const remove = async () => {
    const reply = await services.api<SkuUnbound>(`${purchasePaths.skuBindings}/${encodeURIComponent(id)}`, {
      method: 'DELETE',
    });
    return unboundText(reply);
  };
  await change(button, remove, reloadBindings);
}

function unboundText({ primary_moved, primary_barcode, removed }: SkuUnbound): string {
  if (primary_moved) return `已解除绑定，现在的主要条码是 ${primary_barcode}`;
  return removed ? '已解除绑定' : '这个条码之前已经解除绑定';
}

function reloadBindings(): Promise<unknown> {
  return Promise.all([
    services.loadSkuBindings(),
    services.loadSelectedPdf(),
    services.loadResults(),
    services.loadDashboard(),
  ]);
}
