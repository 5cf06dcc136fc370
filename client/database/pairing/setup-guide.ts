import { $ } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { provide, services } from '../../core/services';
import { hasNoDatabaseYet } from '../page-facts';

const ownHosts = new Set(['127.0.0.1', 'localhost']);

/** Where this computer serves its set-up page; null on a device that can't set a database up. */
export function setupPageAddress(hostname: string, platform: string | undefined, userAgent: string): string | null {
  if (ownHosts.has(hostname)) return '/database-setup';
  if (platform !== 'WINDOWS') return null;
  const port = Number(/VarnoLocalPort\/(\d{4})(?!\d)/.exec(userAgent)?.[1] ?? 3001);
  // Any other port belongs to another program: the links stay as the page has them.
  return port >= 3001 && port <= 3011 ? `http://127.0.0.1:${port}/database-setup` : '';
}

const presentAddress = (): string | null =>
  setupPageAddress(location.hostname, window.LumatraPlatform?.clientIdentity().platform, navigator.userAgent);

/** With the card open that takes an owner's code: on the phone it is closed, and whoever is led here looks for it. */
export async function openDatabasePage(): Promise<void> {
  await services.openManagement('system').catch(() => {
    // The page that opened says itself what it lacks.
  });
  $('[aria-controls="databaseAccessBody"][aria-expanded="false"]')?.click();
}

/** A new owner sets his shop up. On any other device, and for who has a database to look after, the settings tell more. */
async function openWayToDatabase(): Promise<void> {
  const address = hasNoDatabaseYet() && !isAndroidInquiryClient() && presentAddress();
  if (address) location.assign(address);
  else await openDatabasePage();
}

export const provideWayToDatabase = (): void => provide({ openWayToDatabase });

/** The way from the settings to the set-up page of the store's computer. */
export function startSetupGuide(): void {
  const address = presentAddress();
  const links = document.querySelectorAll<HTMLAnchorElement>(
    '#databaseSetupRestart, #databaseSetupGuide [data-setup-choice]',
  );
  for (const link of links) {
    const { setupChoice } = link.dataset;
    const query = setupChoice ? `?choice=${encodeURIComponent(setupChoice)}` : '';
    if (address) link.href = address + query;
    if (address !== null) continue;
    link.removeAttribute('href');
    link.setAttribute('aria-disabled', 'true');
  }
  const hint = $('#databaseSetupEntryHint');
  if (hint && address === null) hint.textContent = '请在存放商品数据库的电脑上打开柏砚，再进行配置。';
}
