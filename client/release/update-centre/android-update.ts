/*
 * Runs the download button of the version card inside the phone app. The app's progress events set
 * a state and a percent, its release events set the newest known release, and each change ends in
 * `draw`, which derives the whole look of the button from them. A press goes the other way, to the
 * app's download or install call. The card takes part through `window.VarnoClientUpdateUI`: it can
 * ask which release counts, and it hands back what it has rendered.
 */
import { type AndroidRelease, releasePaths } from '../../../contract/release';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { isReleaseVersion, readRelease } from '../android-release/record';
import type { ClientUpdateInterface, RenderedVersion, UpdateProgressReport, UpdateState } from '../services';
import { showStatus } from '../version-card/card';
import { percentOf } from '../version-card/progress';

const buttonTexts: Record<UpdateState, (percent: number) => string> = {
  preparing: () => '正在准备…',
  downloading: (percent) => `正在下载 ${Math.round(percent)}%`,
  verifying: () => '正在核对…',
  ready: () => '安装包已下载',
  permission: () => '继续安装',
  failed: () => '重新下载',
};
/**
 * While one of these lasts the button is disabled, so a second download can't be started with it.
 */
const busy: readonly string[] = ['preparing', 'downloading', 'verifying'];
/**
 * In these states a press installs instead of downloading.
 */
const installable: readonly string[] = ['ready', 'permission'];
/**
 * `Object.hasOwn` keeps inherited names such as `toString` from passing as a state, which would
 * pick a wrong function from the table.
 */
const isUpdateState = (state: string): state is UpdateState => Object.hasOwn(buttonTexts, state);

/** Only in a phone app that can download its own package. */
export function startAndroidUpdate(signal?: AbortSignal): void {
  if (!canDownload() || !downloadButton()) return;
  const update = new AndroidUpdate();
  window.VarnoClientUpdateUI = Object.freeze<ClientUpdateInterface>({
    selectRelease: (release) => update.newest ?? release,
    rendered: (context) => update.rendered(context),
  });
  window.addEventListener('varno-update-state', ({ detail }) => update.report(detail), { signal });
  window.addEventListener('varno-release-metadata', ({ detail }) => update.announce(detail?.release), { signal });
  // Before anyone else, who would follow the link
  window.addEventListener('click', (event) => update.press(event), { capture: true, signal });
  // Shows the button before any event has come or the card has been rendered.
  update.draw();
}

const canDownload = (): boolean => window.VarnoAndroid?.downloadLatestUpdate !== undefined;
const downloadButton = (): HTMLAnchorElement | null => $<HTMLAnchorElement>('#downloadLatestClient');

/** The package on its way from the server to the phone, as the app tells of it. */
class AndroidUpdate {
  newest: AndroidRelease | null = null;
  private state: UpdateState | 'idle' = 'idle';
  private percent = 0;
  /**
   * Null until the card has been rendered for the first time.
   */
  private context: RenderedVersion | null = null;

  rendered(context: RenderedVersion): void {
    this.context = context;
    this.draw();
  }

  /**
   * An event without detail, or without a state, counts as a download in progress. An unknown
   * state returns before anything is changed, so the button keeps what it showed.
   */
  report({ state, percent }: UpdateProgressReport = {}): void {
    if (!canDownload()) return;
    const next = state || 'downloading';
    const isAtRest = next === 'current' || next === 'idle';
    if (!isAtRest && !isUpdateState(next)) return;
    // `current` and `idle` both rest as `idle`; they differ in the notice below.
    this.state = isAtRest ? 'idle' : next;
    this.percent = percentOf(percent);
    const progress = $('#clientUpdateProgress');
    if (progress && isAtRest) progress.hidden = true;
    // Nothing else on the screen changes for whoever has asked for an update.
    if (next === 'current') services.notice('已是最新版本');
    this.draw();
  }

  announce(source: unknown): void {
    // A `platform` in the source overrides the default. `Object.assign` skips null and undefined,
    // so an event without a release still gives `readRelease` an object to judge.
    const release = canDownload() ? readRelease(Object.assign({ platform: 'android' }, source)) : null;
    // A lower code is dropped, an equal one replaces: after 150, 149 is ignored and another 150 is
    // taken.
    if (!release || release.version_code < (this.newest?.version_code ?? 0)) return;
    this.newest = release;
    // `newest` has to be set first, because the rendering can ask for it through `selectRelease`.
    services.renderClientVersionInfo({ android: release });
  }

  press(event: MouseEvent): void {
    const button = downloadButton();
    // `contains` also accepts a press on the icon or text within the button. If the button isn't
    // ours, the event goes on untouched and the link works as usual.
    if (!button || !(event.target instanceof Node) || !button.contains(event.target) || !this.isOurs()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // Comes after `preventDefault`, since `aria-disabled` alone doesn't keep a browser from
    // following a link.
    if (button.getAttribute('aria-disabled') === 'true') return;
    try {
      if (installable.includes(this.state)) window.VarnoAndroid?.installReadyUpdate?.();
      else this.download();
    } catch (error) {
      // A failed call of either kind ends here. As `failed` isn't installable, the next press
      // downloads anew.
      this.state = 'failed';
      this.draw();
      showStatus((error instanceof Error && error.message) || '下载没有开始，请重试。', true);
    }
  }

  /**
   * The state is set before the app is called: a report that arrives during the call then isn't
   * overwritten, and an error can still turn it into `failed`.
   */
  private download(): void {
    this.state = 'preparing';
    this.percent = 0;
    this.draw();
    window.VarnoAndroid?.downloadLatestUpdate?.();
  }

  draw(): void {
    const button = downloadButton();
    if (!button || !this.isOurs()) return;
    const isBusy = busy.includes(this.state);
    const canInstall = installable.includes(this.state);
    // Being up to date counts only at rest; a running or finished download has its own text.
    const isCurrent = this.state === 'idle' && this.isCurrent();
    const isDisabled = isBusy || isCurrent;
    button.hidden = false;
    button.dataset.platform = 'ANDROID';
    button.href = releasePaths.androidPackage;
    button.setAttribute('aria-disabled', String(isDisabled));
    button.setAttribute('aria-busy', String(isBusy));
    button.classList.toggle('off', isDisabled);
    button.classList.toggle('main', !canInstall && !isDisabled);
    button.querySelector('span:last-of-type')?.replaceChildren(this.text(isCurrent));
    const install = $('#installReadyAndroidUpdate');
    if (install) install.hidden = !canInstall;
  }

  private text(isCurrent: boolean): string {
    if (this.state !== 'idle') return buttonTexts[this.state](this.percent);
    return isCurrent ? '已是最新版本' : '下载安卓最新版';
  }

  /**
   * Before the first rendering the platform isn't known and the button is taken as ours; later a
   * context of another platform leaves it alone.
   */
  private isOurs(): boolean {
    return canDownload() && (this.context === null || this.context.platform === 'ANDROID');
  }

  /**
   * Needs a known newest release and a readable installed version. If either is missing, the
   * download stays on offer instead of the claim that all is current.
   */
  private isCurrent(): boolean {
    return this.newest !== null && isReleaseVersion(this.context?.currentVersion) && !this.context?.available;
  }
}
