import { $, html, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { labelDatabase } from '../workbench-state/context';
import { page } from '../workbench-state/page';

const obstacles = {
  right: blank('blank', '这个账号不能打印价签', '需要打印时，请店主在团队的权限里打开。'),
  database: blank(
    'blank',
    '还没有连接商品数据库',
    '连接以后，这里会列出需要换价签的商品。',
    html`<button class="key main" type="button" data-management-tab="system">连接商品数据库</button>`,
  ),
};
type Obstacle = keyof typeof obstacles;

function presentObstacle(): Obstacle | null {
  if (page.scope?.can_print === false) return 'right';
  // While the page still looks for one, there is no mode.
  const isDecided = window.LumatraAppBridge?.databaseConnectionMode?.() !== undefined;
  return isDecided && !labelDatabase() ? 'database' : null;
}

let shown: Obstacle | null = null;

/** In place of the whole page, for those who can't print whatever they press. */
export function showObstacle(): void {
  const obstacle = presentObstacle();
  if (obstacle === shown) return;
  shown = obstacle;
  const place = $('#lpObstacle');
  if (obstacle) setHtml(place, obstacles[obstacle]);
  if (place) place.hidden = !obstacle;
  $('#labelPrint')?.classList.toggle('blocked', obstacle !== null);
}
