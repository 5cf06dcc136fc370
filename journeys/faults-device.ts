import type { BrowserContext, Page } from '@playwright/test';

/** What the user's own device may suffer: no room for anything new, or a clock that is wrong. */

type DeviceFault = 'full' | 'minutes ahead';

declare global {
  interface Window {
    /** An empty value ends it. */
    setDeviceFault?(fault: DeviceFault, value: string): void;
  }
}

export async function makeFaulty(device: BrowserContext): Promise<void> {
  // The loader that runs the bench marks functions by name, and so do those that are handed to a page.
  await device.addInitScript('globalThis.__name = (value) => value');
  await device.addInitScript(installFaults);
}

export const setDeviceFault = (page: Page, fault: DeviceFault, value: number | ''): Promise<void> =>
  page.evaluate(([name, text]) => window.setDeviceFault?.(name, text), [fault, String(value)] as const);

/** Runs in the page, before its own scripts. */
function installFaults(): void {
  const current: Partial<Record<DeviceFault, string>> = {};
  window.setDeviceFault = (fault, value) => {
    current[fault] = value;
    // The phone app keeps its own files.
    if (fault === 'full') localStorage[value ? 'setItem' : 'removeItem']('stand-in:full', value);
  };

  const RealDate = Date;
  const now = (): number => RealDate.now() + Number(current['minutes ahead'] ?? 0) * 60_000;
  window.Date = new Proxy(RealDate, {
    construct: (target, values) => Reflect.construct(target, values.length ? values : [now()]),
    get: (target, name) => (name === 'now' ? now : Reflect.get(target, name)),
  });

  // As browsers do it: everything goes well until the transaction ends.
  const withoutRoom = new WeakSet<IDBTransaction>();
  const noRoom = (): DOMException => new DOMException('The quota has been exceeded.', 'QuotaExceededError');
  const ownError = Reflect.getOwnPropertyDescriptor(IDBTransaction.prototype, 'error')?.get;
  Object.defineProperty(IDBTransaction.prototype, 'error', {
    get(this: IDBTransaction) {
      return withoutRoom.has(this) ? noRoom() : ownError?.call(this);
    },
  });
  const { put } = IDBObjectStore.prototype;
  IDBObjectStore.prototype.put = function (...record) {
    const request = put.apply(this, record);
    const { transaction } = this;
    if (current.full && !withoutRoom.has(transaction)) {
      withoutRoom.add(transaction);
      request.addEventListener('success', () => transaction.abort());
    }
    return request;
  };
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (name, value) {
    const isLonger = value.length > (this.getItem(name)?.length ?? 0);
    if (current.full && isLonger && !name.startsWith('stand-in:')) throw noRoom();
    setItem.call(this, name, value);
  };
}
