import { $, html, setHtml } from '../../core/dom';

export type BannerTone = '' | 'loading' | 'warning' | 'error';

const looks: Record<BannerTone, string> = {
  '': 'mp-banner',
  loading: 'mp-banner is-loading',
  warning: 'mp-banner is-warning',
  error: 'mp-banner is-error',
};

/** The line that says how current the page is, and what went wrong. */
export function setBanner(text: string, tone: BannerTone = ''): void {
  const banner = $('#mpBanner');
  // Written anew, the same words would be read out again.
  if (banner && (banner.textContent !== text || banner.className !== looks[tone])) {
    const ring = html`<span class="mp-spinner" aria-hidden="true"></span>`;
    setHtml(banner, html`${tone === 'loading' && ring}${text}`);
    banner.className = looks[tone];
  }
  if (tone === 'error') window.VarnoMPSyncAnimation?.set(false);
}
