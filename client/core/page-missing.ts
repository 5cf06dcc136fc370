/** What somebody reads whose page couldn't be opened. None of the page's styles may be there. */

const look = {
  cover: `position:fixed;inset:0;z-index:9999;display:grid;place-content:center;justify-items:center;gap:16px;padding:24px;
    background:#f3e7d5;color:#211a15;font:16px/1.5 "Segoe UI",Roboto,"PingFang SC","Microsoft YaHei","Noto Sans CJK SC",sans-serif;text-align:center`,
  title: 'font-size:22px;font-weight:700',
  key: `min-height:56px;padding:0 32px;border:1px solid #b84c58;border-bottom:2px solid #8c3440;border-radius:8px;
    background:#b84c58;color:#fff;font:inherit;font-weight:700`,
} as const;

function part(name: 'div' | 'b' | 'span' | 'button', style: string, ...content: (Node | string)[]): HTMLElement {
  const element = document.createElement(name);
  element.style.cssText = style;
  element.append(...content);
  return element;
}

let cover: HTMLElement | undefined;

/** A style or a first script that hasn't come keeps the browser from showing anything. */
function makeRoom(): void {
  if (document.body) {
    window.stop();
    return;
  }
  // One that no parser has made stays unseen.
  document.write('<!doctype html><html lang="zh-CN"><title>柏砚</title>');
  document.close();
}

/** Says why, and ends when the user wants to try again. */
export function whenPressed(reason: string): Promise<void> {
  if (!cover) makeRoom();
  return new Promise((resolve) => {
    const key = part('button', look.key, '重试');
    const shown = part('div', look.cover, part('b', look.title, '这一页还没有打开'), part('span', '', reason), key);
    shown.role = 'alert';
    key.addEventListener('click', () => {
      key.replaceWith(part('span', '', '正在重试…'));
      resolve();
    });
    cover?.remove();
    document.body.append(shown);
    cover = shown;
  });
}
