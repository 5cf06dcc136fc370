/*
 * Draws a key that asks for a one-time code, and a status line with the code or the state that
 * ended it. A press runs generate, which hands the reply to take; take holds the outcome, times
 * its end and fills the line, and render chooses the caption of the key. Elements and outcome live
 * in the closure, so they are still there when draw is called for a new profile, until forget
 * clears the outcome.
 */
import type { ActivationState, OneTimeCode } from '../../../contract/people';
import { randomUuid } from '../../core/values/random-uuid';
import { fullMotionAllowed } from '../../ui/motion/preference';
import { type CodeOutcome, createCodeRequest, type EndedState, isEnded } from './code-replies';
import { codeSlip } from './code-slip';
import { type ProfilePanel, part } from './panel';

interface CodeWords {
  readonly action: 'activationCode' | 'resetCode';
  readonly first: string;
  readonly again: string;
  readonly caption: string;
  /** Where the code is typed in. */
  readonly advice: string;
  readonly unconfirmed: string;
  readonly ended: Readonly<Record<EndedState, string>>;
  /** Captions of the key in states that allow no further code. */
  readonly closed: Partial<Record<EndedState, string>>;
}

export const activationWords: CodeWords = {
  action: 'activationCode',
  first: '生成授权码',
  again: '重新生成授权码',
  caption: '授权码：',
  advice: '在柏砚客户端（不是浏览器）的登录页点“店内人员激活”，输入账号和授权码。',
  unconfirmed: '授权码结果未确认，请重试核对。',
  ended: {
    expired: '授权码已过期，请点击“重新生成授权码”获取新码。',
    revoked: '授权码已撤销，请点击“重新生成授权码”获取新码。',
    claiming: '本人正在激活，完成后请重新加载。',
    activated: '账号已激活，不再需要授权码。',
  },
  closed: { claiming: '正在激活…', activated: '已激活' },
};

export const resetWords: CodeWords = {
  action: 'resetCode',
  first: '生成密码重置码',
  again: '生成密码重置码',
  caption: '密码重置码：',
  advice:
    '在柏砚客户端（不是浏览器）的登录页点“店内人员激活”，再点“使用重置码修改密码”。只能用一次。原设备已经退出登录。',
  unconfirmed: '密码重置码结果未确认，请重试核对。',
  ended: {
    expired: '密码重置码已过期，请重新生成。',
    revoked: '密码重置码已失效，请重新生成。',
    claiming: '本人正在修改密码。',
    activated: '密码重置码已经用过，需要时请重新生成。',
  },
  closed: {},
};

/** A key that makes a code for somebody's account, and the code. Both outlive a new drawing of the profile. */
export interface CodeTool {
  /** In the state that the profile tells, where it tells one. */
  draw(account: string, state?: ActivationState): HTMLElement;
  forget(): void;
}

export function createCodeTool(panel: ProfilePanel, words: CodeWords): CodeTool {
  // Made once for each tool, because it holds the id of a request without a known outcome; made
  // anew in draw, it couldn't repeat that request.
  const request = createCodeRequest(
    (request_id) => panel.ask<OneTimeCode>(words.action, { request_id }),
    randomUuid,
    words.unconfirmed,
  );
  const element = part('div', 'team-code-tool');
  const line = part('div', 'team-code-line');
  line.setAttribute('role', 'status');
  let account = '';
  let outcome: CodeOutcome | null = null;
  let wasIssued = false;
  let isAsking = false;
  let expiry = 0;

  function take(next: CodeOutcome | null): void {
    outcome = next;
    // Otherwise the timer of an earlier code would declare its successor expired. A code that ends
    // 60,000 ms from now gets a timer of one minute.
    clearTimeout(expiry);
    if (next && 'code' in next) expiry = window.setTimeout(expire, next.expiresAt - Date.now());
    line.replaceChildren(...shownOutcome());
  }

  function expire(): void {
    take({ ended: 'expired' });
    render();
  }

  function shownOutcome(): (Node | string)[] {
    if (!outcome) return [];
    if ('ended' in outcome) return [words.ended[outcome.ended]];
    return [codeSlip(words.caption, account, outcome), part('p', 'team-code-advice', words.advice)];
  }

  function render(): void {
    // The key that was pressed stays until the answer is there.
    if (isAsking) return;
    // Only states listed in words.closed disable the key: in activationWords 'claiming' does,
    // while 'expired' has no entry and leaves the key ready for a new code.
    const closed = outcome && 'ended' in outcome ? words.closed[outcome.ended] : undefined;
    const button = panel.button(closed ?? (outcome || wasIssued ? words.again : words.first), generate);
    button.disabled = closed !== undefined;
    element.replaceChildren(button, line);
  }

  async function generate(): Promise<void> {
    take(null);
    // draw or forget can change the account while the request is out; the reply for the former one
    // is then dropped.
    const asked = account;
    isAsking = true;
    try {
      const reply = await request(asked);
      if (!panel.isLive() || account !== asked) return;
      take(reply);
    } finally {
      // Must come before render, which does nothing while this is set. Both also run after a
      // failure or a dropped reply.
      isAsking = false;
      render();
    }
    // On a phone it would appear below the screen.
    line.scrollIntoView({ block: 'nearest', behavior: fullMotionAllowed() ? 'smooth' : 'auto' });
  }

  return {
    draw(ofAccount, state) {
      account = ofAccount;
      wasIssued = state === 'issued';
      // An ended state from the profile replaces even a code on show. Any other state clears only
      // an ended outcome, so a live code stays; without a state nothing changes.
      if (isEnded(state)) take({ ended: state });
      else if (state && outcome && 'ended' in outcome) take(null);
      render();
      return element;
    },
    forget() {
      // Makes a reply still under way fail the comparison in generate.
      account = '';
      take(null);
    },
  };
}
