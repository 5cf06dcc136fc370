/**
 * Stands in for the desktop shell: `npm start -- --host windows` loads it before the page's own scripts. The shell is
 * known by its token in the user agent; the address stays free of "client=windows", which the client never forgets.
 */
import { pretendUserAgent } from './device';
import { openIdentityPort } from './identity';

declare const __RELEASE_VERSION__: string;

const own = document.currentScript instanceof HTMLScriptElement ? document.currentScript.src : location.href;
/** Where the shell's own service listens on this computer. */
const port = new URL(own).searchParams.get('port') ?? '3001';

pretendUserAgent(`${navigator.userAgent} VarnoWindows/${__RELEASE_VERSION__} VarnoLocalPort/${port}`);
window.VarnoNative = openIdentityPort();
