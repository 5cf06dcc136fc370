import { $ } from '../../core/dom';

const ownHosts = new Set(['127.0.0.1', 'localhost']);

/** Where this computer serves its set-up page; null on a device that can't set a database up. */
export function setupPageAddress(hostname: string, platform: string | undefined, userAgent: string): string | null {
  if (ownHosts.has(hostname)) return '/database-setup';
  if (platform !== 'WINDOWS') return null;
  const port = Number(/VarnoLocalPort\/(\d{4})(?!\d)/.exec(userAgent)?.[1] ?? 3001);
  // Any other port belongs to another program: the links stay as the page has them.
  return port >= 3001 && port <= 3011 ? `http://127.0.0.1:${port}/database-setup` : '';
}

/** The way from the settings to the set-up page of the store's computer. */
export function startSetupGuide(): void {
  const platform = window.LumatraPlatform?.clientIdentity().platform;
  const address = setupPageAddress(location.hostname, platform, navigator.userAgent);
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
