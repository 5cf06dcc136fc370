import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { readBatchDecimal } from '../../../catalog/batch-changes-fields/decimals';
import { provide, services } from '../../../core/services';
import { openForm } from '../../../editor/form-under-test';
import { startPayrollTyping } from '../../../payroll/rules/typing';
import { payrollNumber } from '../../../payroll/settlement/numbers';
import { formatDolarAmountInput } from '../../../tools/rates/typing';
import { amountIn, maskAmount } from '../../../ui/masked-input/masked-amount';
import { parseNumber } from '../../../ui/numbers/argentine-numbers';
import { startDecimalFields } from '../../../ui/numbers/decimal-handlers';
import { composeText, element, pretendHost } from '../../../ui/page-under-test';

/** The apps' own number rules begin once in a page and stay: the plain browser comes first. */
const hosts = { browser: '', shell: 'VarnoWindows/2.0', phone: 'VarnoAndroid/3.0' };
type Host = keyof typeof hosts;

provide({ formatDolarAmountInput, notice() {} });
startPayrollTyping();

/** Keys, and the amount that they mean wherever they are typed. */
const meanings = {
  '1460，50': 1460.5,
  '12。5': 12.5,
  '１２．５': 12.5,
  '1.460,50': 1460.5,
  '1.460': 1460,
  '1,460': 1.46,
  // What no number has does nothing.
  '1e3': 13,
};
type Heard = Partial<Record<keyof typeof meanings, number>>;

interface Kind {
  open(): HTMLInputElement;
  read(field: HTMLInputElement): number | null;
  exceptions?: (host: Host) => Heard;
}

function put(markup: string): HTMLInputElement {
  document.body.innerHTML = markup;
  return element<HTMLInputElement>('input');
}

function inEditor(name: string): HTMLInputElement {
  openForm();
  return element<HTMLInputElement>(`[name="${name}"]`);
}

/** Quantities have decimals more often than thousands: a single point stands before them. */
const pointDivides = { '1.460': 1.46 };

const kinds: Record<string, Kind> = {
  'a payment or an offer': {
    open() {
      const field = put('<input>');
      maskAmount(field);
      return field;
    },
    read: amountIn,
  },
  'a price in the editor': {
    open: () => inEditor('cost_price'),
    read: (field) => services.getPosMoneyNumber(field),
    // Two decimals at most are prices there, so that more digits behind a comma are thousands.
    exceptions: (host) => (host === 'browser' ? { '1,460': 1460 } : {}),
  },
  'a quantity in the editor': {
    open: () => inEditor('specification'),
    read: ({ value }) => services.posEditorNumber(value),
    exceptions: () => pointDivides,
  },
  "a browser's own number field": {
    open: () => put('<input type="number" step="any">'),
    read: ({ valueAsNumber }) => valueAsNumber,
    exceptions: () => pointDivides,
  },
  'a price for many products': {
    open: () => put('<input data-batch-value="cost_price" inputmode="decimal">'),
    read: ({ value }) => Number(readBatchDecimal(value)),
  },
  'counted cash or the size of a label': {
    open: () => put('<input inputmode="decimal">'),
    read: ({ value }) => parseNumber(value),
  },
  'a wage': {
    open: () => put('<input inputmode="decimal" data-payroll-typed="amount">'),
    read: ({ value }) => payrollNumber(value),
    // Its field writes commas between the thousands.
    exceptions: () => ({ '1,460': 1460 }),
  },
};

for (const host of ['browser', 'shell', 'phone'] as const) {
  test.each(Object.entries(kinds))(`in the ${host} %s means what it means everywhere`, async (_, kind) => {
    pretendHost(hosts[host]);
    startDecimalFields();
    const { open, read, exceptions } = kind;
    const heard = async (write: () => Promise<void>): Promise<number | null> => {
      const field = open();
      field.focus();
      await write();
      field.blur();
      return read(field);
    };
    const typed: Record<string, number | null> = {};
    for (const keys of Object.keys(meanings)) typed[keys] = await heard(() => userEvent.keyboard(keys));
    expect(typed).toEqual({ ...meanings, ...exceptions?.(host) });
    // Input methods write whole numbers, or the mark alone.
    const composed = ['1460，50', '1460.50'].map((number) => () => composeText(number));
    const markAlone = async (): Promise<void> => {
      await userEvent.keyboard('1460');
      await composeText('。');
      await userEvent.keyboard('5');
    };
    for (const write of [...composed, markAlone]) expect(await heard(write)).toBe(1460.5);
    // Nor is a part of it left where the rest can't stay.
    expect(await heard(() => composeText('1e3'))).not.toBe(13);
  });
}
