/** The app updates itself; here the newest release is always the one that runs. */
function tell(state: string, percent = 0): void {
  window.dispatchEvent(new CustomEvent('varno-update-state', { detail: { state, percent } }));
}

export function checkForUpdates(): void {
  tell('current', 100);
}

export function downloadLatestUpdate(): void {
  tell('preparing');
  for (const percent of [25, 50, 75, 100]) {
    setTimeout(() => tell(percent < 100 ? 'downloading' : 'ready', percent), percent * 12);
  }
}

export async function requestLatestRelease(request_id: string): Promise<void> {
  let answer: object;
  try {
    const response = await fetch('/api/mobile-app/release', { cache: 'no-store' });
    if (!response.ok) throw new Error(`版本信息读取失败 (${response.status})`);
    answer = { release: await response.json() };
  } catch (error) {
    answer = { error: error instanceof Error ? error.message : String(error) };
  }
  window.dispatchEvent(new CustomEvent('varno-release-metadata', { detail: { request_id, ...answer } }));
}
