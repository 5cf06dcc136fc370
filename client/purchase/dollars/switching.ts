/*
 * Converts the open product's purchase prices between pesos and dollars, then redraws the fields
 * and has the calculated prices updated. Without a rate it refuses and converts nothing.
 */
import { services } from '../../core/services';
import { currentRate, dollarsToPesos, pesosToDollars } from './amounts';
import { controls } from './controls';
import { redraw } from './editor-fields';
import { entry } from './entry';
import { say } from './status';

export const missingRate = '请填写有效的美元汇率，再换成美元录入。';

/** The user wants the open product's purchase prices in the other currency. */
export function switchCurrency(toDollars: boolean): void {
  entry.touched = true;
  if (!currentRate()) {
    // The refused switch goes back to the side it came from.
    controls.enabled.checked = !toDollars;
    say(missingRate);
    redraw();
    return;
  }
  if (toDollars) pesosToDollars();
  else dollarsToPesos();
  // After a conversion the cost price leads again, so a save in dollars takes it from its own
  // field and not from the carton.
  entry.source = 'unit';
  redraw();
  services.updatePosCalculatedPrices();
  say(toDollars ? '成本价和整箱价已换算为美元。' : '已换算为比索录入，保存商品后生效。');
}
