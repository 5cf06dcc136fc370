import { corePaths } from '../../../contract/core';
import { forgetText, keepText } from '../kept-texts';
import type { ManualLogout } from '../services';
import { readText } from '../storage';
import { isWindowsProductClient } from './mode';

const stayMark = 'varno-manual-logout';
const stayParameter = 'stay';

export const manualLogout: ManualLogout = Object.freeze({
  isWindows: isWindowsProductClient,

  shouldStay() {
    if (!isWindowsProductClient()) return false;
    return new URLSearchParams(location.search).get(stayParameter) === '1' || readText(stayMark) === '1';
  },

  release() {
    forgetText(stayMark);
  },

  async logout(request, followUp) {
    const reply = await request<{ status?: string } | null>(corePaths.logout, {
      method: 'POST',
      connectionDetection: true,
    });
    if (reply?.status !== 'logged_out') throw new Error('退出登录没有完成，请重试');
    keepText(stayMark, '1');
    try {
      await followUp?.();
    } catch {
      // The user is signed out already; what could not be cleared belongs to an account that is gone.
    }
    // In place of the page, so that the back key doesn't lead into it.
    location.replace(`/login?${stayParameter}=1&signed_out=1`);
  },
} satisfies ManualLogout);
