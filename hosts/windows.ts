/**
 * Stands in for the desktop shell: `npm start -- --host windows` puts it before the page's own scripts. The shell is
 * known by its token in the user agent; the address stays free of "client=windows", which the client never forgets.
 */
import { pretendUserAgent } from './device';
import { beginAnewAfterPowerCut } from './disk';
import { openIdentityPort } from './identity/open';
import { keepPages } from './kept-pages';
import { openOutsideAddresses } from './outside-addresses';

declare const __RELEASE_VERSION__: string;

/** Where the shell's own service listens on this computer; whoever puts this script into a page says it there. */
const port = document.currentScript?.dataset.port ?? '3001';

pretendUserAgent(`${navigator.userAgent} VarnoWindows/${__RELEASE_VERSION__} VarnoLocalPort/${port}`);
void beginAnewAfterPowerCut();
window.VarnoNative = openIdentityPort();
void keepPages();
openOutsideAddresses();
