import { services } from '../core/services';

/** The checkout isn't built yet. It is a dialog, so a dialog says so. */
export function publishCheckoutPending(): void {
  window.OutageCheckout = {
    open: async () => {
      await services.showVarnoHelp({
        icon: '收',
        title: '收银台正在准备',
        message: '这部分功能还没有开放，准备好后从这里打开。',
      });
    },
    close: () => true,
  };
}
