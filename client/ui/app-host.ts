/** The phone app: its bridge is on the page, or its name in the user agent. */
export function isAndroidApp(): boolean {
  return Boolean(window.VarnoAndroid) || /VarnoAndroid\//i.test(navigator.userAgent);
}

export function isWindowsShell(): boolean {
  return /VarnoWindows\//i.test(navigator.userAgent);
}
