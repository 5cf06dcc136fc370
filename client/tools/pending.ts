import { $ } from '../core/dom';
import type { LaterArea } from '../core/later-area-files';
import { areaReady, provideLater } from '../core/later-areas';
import { provide } from '../core/services';

interface ToolPage {
  activate(options?: never): Promise<void> | void;
}
type ToolPages = Pick<Window, 'LumatraBoxCalculator' | 'VarnoScaleTracking' | 'LumatraProductRisk'>;

/** Whoever opens the page gets its area first. */
function publishLater<Name extends keyof ToolPages>(name: Name, panel: string, area: LaterArea): void {
  const waiting: ToolPage = {
    async activate(options) {
      const page = $(panel);
      page?.setAttribute('aria-busy', 'true');
      try {
        await areaReady(area);
      } finally {
        page?.removeAttribute('aria-busy');
      }
      const present: ToolPage | undefined = window[name];
      if (present !== waiting) await present?.activate(options);
    },
  };
  Object.assign(window, { [name]: waiting });
}

export function provideToolsPending(): void {
  publishLater('LumatraBoxCalculator', '#boxCalculator', 'calculators');
  publishLater('VarnoScaleTracking', '#scaleTracking', 'scale-labels');
  publishLater('LumatraProductRisk', '#productRisk', 'warnings');
  provideLater('calculators', 'refreshExchangeRate', 'refreshYuanRate', 'refreshCrossRate', 'savePictureToGallery');
  // What is typed meanwhile stays as it is.
  provide({ formatDolarAmountInput: () => {} });
}
