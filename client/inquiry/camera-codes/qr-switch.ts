/*
 * Puts the switch for reading QR codes into the settings and keeps it in step with the stored
 * choice. A change is stored first and then announced to this window by an event; followQrSetting
 * covers the other windows, because the browser doesn't send a storage event to the window that
 * wrote.
 */
import { $, html, setHtml } from '../../core/dom';
import { writeText } from '../../core/storage';
import { qrSettingKey, readsQrCodes } from '../qr-setting';

/**
 * The last column of the profile settings, or the display settings where that column is missing.
 */
const container = (): HTMLElement | null =>
  $('[data-settings-pane="profile"] .settings-column:last-child') ?? $('#appDisplaySettings');

const switchBox = (): HTMLInputElement | null => $<HTMLInputElement>('#cameraQrEnabled');

/** In the settings of this device. */
export function mountQrSwitch(): void {
  // A second call adds neither a second section nor a second listener.
  if ($('#cameraQrSettings')) return;
  const section = document.createElement('section');
  section.className = 'card camera-qr-settings';
  section.id = 'cameraQrSettings';
  setHtml(
    section,
    html`<span class="interaction-feedback-icon" aria-hidden="true">扫</span>
      <label class="switch">
        <strong>扫码识别二维码</strong>
        <input type="checkbox" role="switch" id="cameraQrEnabled" aria-label="扫码识别二维码"><i aria-hidden="true"></i>
      </label>`,
  );
  container()?.append(section);
  const box = switchBox();
  if (!box) return;
  box.checked = readsQrCodes();
  box.addEventListener('change', () => {
    // Announced once it is stored. If storing fails, the switch goes back to what is still in
    // force.
    if (writeText(qrSettingKey, String(box.checked))) window.dispatchEvent(new Event('varno-qr-setting-change'));
    else box.checked = readsQrCodes();
  });
}

/** Another window of the page may have changed it. */
export function followQrSetting(): void {
  window.addEventListener('storage', ({ key }) => {
    const box = switchBox();
    if (key === qrSettingKey && box) box.checked = readsQrCodes();
  });
}
