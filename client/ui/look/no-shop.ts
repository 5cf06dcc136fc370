import { html } from '../../core/dom';

/** Whoever has no shop yet reads the same wherever its things would stand. */
export const noShop = {
  title: '还没有商品数据库',
  explanation: '在店里的电脑上建立一个，或填写店主给的授权码。',
  key: html`<button class="key" type="button" data-open-database-page>建立或连接商品数据库</button>`,
};
