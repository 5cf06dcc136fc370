import type { UnitRecord } from '../../../contract/catalog';
import { $ } from '../../core/dom';

/** A change that was sent and isn't confirmed: sent again, it is made once. */
export interface UnitSaveTask {
  path: string;
  /** With its `operation_id`. */
  payload: Record<string, unknown>;
  scope: string;
}

interface UnitPanel {
  units: UnitRecord[];
  version: string;
  /** The database that the units are of. */
  scope: string;
  /** Raised by every reading of the list. */
  reading: number;
  isOrderChanged: boolean;
  task: UnitSaveTask | null;
  edit: { code: string; scope: string; version: string } | null;
  isSavingEdit: boolean;
}

export const unitPanel: UnitPanel = {
  units: [],
  version: '',
  scope: '',
  reading: 0,
  isOrderChanged: false,
  task: null,
  edit: null,
  isSavingEdit: false,
};

/** The list that comes back from any other change would undo it. */
export const orderFirst = '顺序还没有保存，请先点“保存排序”。';
export const switched = '商品数据库已切换，请重新读取单位';

interface StatusButton {
  text: string;
  press: () => unknown;
}

/** One line for all that is said about units, with what can be done about it. */
export function tellUnits(text: string, ...buttons: StatusButton[]): void {
  const status = $('#catalogUnitCreateStatus');
  if (!status) return;
  status.replaceChildren(
    text,
    ...buttons.map(({ text: label, press }) => {
      const button = document.createElement('button');
      button.type = 'button';
      button.className = 'key dense';
      button.textContent = label;
      button.addEventListener('click', () => press());
      return button;
    }),
  );
}
