/*
 * Serves a script that gives the page a `window.turnstile` with render, reset and remove. `render`
 * keeps container and options under a new id, which the other two need; a press hands the page's
 * callback a token starting with "demo-", the prefix that `checkCaptcha` looks for.
 */
import type { FastifyInstance } from 'fastify';

/** Speaks the captcha provider's language to the page; a press solves it. */
const widget = `(() => {
  const widgets = new Map();
  const draw = (id) => {
    const { container, options } = widgets.get(id);
    const button = document.createElement('button');
    button.type = 'button';
    button.textContent = '我不是机器人（演示）';
    button.addEventListener('click', () => {
      button.disabled = true;
      button.textContent = '✓ 已验证（演示）';
      options.callback('demo-' + Date.now());
    });
    container.replaceChildren(button);
  };
  let last = 0;
  window.turnstile = {
    render(target, options) {
      const container = typeof target === 'string' ? document.querySelector(target) : target;
      const id = 'demo-' + ++last;
      widgets.set(id, { container, options });
      draw(id);
      return id;
    },
    reset(id) {
      if (widgets.has(id)) draw(id);
    },
    remove(id) {
      widgets.get(id)?.container.replaceChildren();
      widgets.delete(id);
    },
  };
})();
`;

export const demoCaptchaPath = '/demo-captcha.js';

/**
 * The script is a plain string, so its type has to be set for browsers to run it.
 */
export function demoCaptchaRoutes(app: FastifyInstance): void {
  app.get(demoCaptchaPath, (_request, reply) => reply.type('text/javascript; charset=utf-8').send(widget));
}
