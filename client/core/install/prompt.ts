import { $, html, type Markup, setHtml } from '../dom';
import { androidVersion, type VersionInfo } from '../host/bridges';
import type { InstallPrompt } from '../services';

/** The browser's offer to install the page; it can be used once. */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>;
  readonly userChoice: Promise<unknown>;
}

/** Installs the page as an application, or explains how. In the phone app the same card looks for updates. */
export class InstallCard {
  #offer: InstallOffer | null = null;

  /** What feature modules may use. */
  readonly prompt: InstallPrompt = { request: () => this.#request(), isInstalled };

  /** The offer comes once and early, so this runs before anything that waits. */
  listenForOffer(): void {
    window.addEventListener('beforeinstallprompt', (event) => {
      if (!isInstallOffer(event)) return;
      event.preventDefault();
      this.#offer = event;
      this.render();
    });
    window.addEventListener('appinstalled', () => {
      this.#offer = null;
      helpDialog()?.close();
      this.render();
    });
  }

  wire(): void {
    $('#mobileInstallButton')?.addEventListener('click', () => {
      // A refused prompt leaves the help for the next press.
      this.#request().catch(() => undefined);
    });
    $('#closeMobileInstallHelp')?.addEventListener('click', () => helpDialog()?.close());
    helpDialog()?.addEventListener('click', ({ target }) => {
      if (target === helpDialog()) helpDialog()?.close();
    });
    window.addEventListener('varno-native-ready', () => this.render());
  }

  render(): void {
    const app = androidVersion();
    const isDone = isInstalled() && !app;
    const button = $<HTMLButtonElement>('#mobileInstallButton');
    const label = button?.querySelector('[data-install-label]') ?? button;
    if (button) button.disabled = isDone;
    if (label) label.textContent = this.#label(app);
    $('#mobileInstallCard')?.classList.toggle('is-installed', isDone);
    setHtml($('#mobileInstallStatus'), this.#status(app));
  }

  async #request(): Promise<void> {
    if (window.VarnoAndroid?.checkForUpdates) {
      window.VarnoAndroid.checkForUpdates();
      return;
    }
    const offer = this.#offer;
    if (!offer) {
      const dialog = helpDialog();
      if (dialog && !dialog.open) dialog.showModal();
      return;
    }
    this.#offer = null;
    await offer.prompt();
    await offer.userChoice;
    this.render();
  }

  #label(app: Partial<VersionInfo> | null): string {
    if (app) return '检查更新';
    if (isInstalled()) return '已安装';
    if (!this.#offer) return '查看安装方式';
    return isPhone() ? '安装到手机' : '安装网页到桌面';
  }

  #status(app: Partial<VersionInfo> | null): Markup {
    if (app) {
      const releasedAt = window.VarnoUpdateTime?.format(app.released_at) ?? app.released_at;
      return html`安卓客户端 v${app.version_name} · 更新时间 <span class="one-line">${releasedAt}</span>`;
    }
    if (isInstalled()) return html`已装在这台设备上`;
    return this.#offer ? html`可以装到这台设备` : html`可从浏览器菜单添加`;
  }
}

function isInstallOffer(event: Event): event is InstallOffer {
  return 'prompt' in event && 'userChoice' in event;
}

/** Browsers offer it on computers too; of phones, only Android's do. */
const isPhone = (): boolean => /Android/.test(navigator.userAgent);

function isInstalled(): boolean {
  return matchMedia('(display-mode: standalone)').matches || Reflect.get(navigator, 'standalone') === true;
}

function helpDialog(): HTMLDialogElement | null {
  return $<HTMLDialogElement>('#mobileInstallHelpDialog');
}
