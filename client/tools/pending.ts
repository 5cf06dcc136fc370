import { $ } from '../core/dom';
import { areaReady, provideLater } from '../core/later-areas';
import type { BoxCalculator } from './services';

/** Whoever opens the calculator gets its area first. */
const boxCalculator: BoxCalculator = {
  async activate(options) {
    const page = $('#boxCalculator');
    page?.setAttribute('aria-busy', 'true');
    try {
      await areaReady('calculators');
    } finally {
      page?.removeAttribute('aria-busy');
    }
    if (window.LumatraBoxCalculator !== boxCalculator) await window.LumatraBoxCalculator?.activate(options);
  },
};

export function provideToolsPending(): void {
  window.LumatraBoxCalculator = boxCalculator;
  provideLater('calculators', 'refreshExchangeRate', 'refreshYuanRate', 'refreshCrossRate');
}
