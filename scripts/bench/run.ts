/*
 * Runs the chosen benches one after another and prints the figures of each as soon as it is done.
 * Names on the command line are checked first; only then are the shops prepared and one Chromium
 * launched, which is handed to each bench in turn. A bench that throws is reported and the next
 * one begins, and the clearing up comes after the last.
 */
import { chromium } from 'playwright';
import prepareShops from '../../journeys/built-shop.ts';
import { chromiumArguments, chromiumPath } from '../chromium.ts';
import { measureCalculators } from './calculators.ts';
import { measureCurves } from './curves.ts';
import { measureDecorators } from './decorators.ts';
import { measureDollars } from './dollars.ts';
import type { Bench, Figure } from './figures.ts';
import { measureFirstVisits } from './first-visits.ts';
import { measureInquiry } from './inquiry.ts';
import { measureLabels } from './labels.ts';
import { measureLoad } from './load.ts';
import { measureMainPage } from './main-page.ts';
import { measurePayments } from './payments.ts';
import { measurePayroll } from './payroll.ts';
import { measurePhoneSearch } from './phone-search.ts';
import { measurePowerCuts } from './power-cuts.ts';
import { measurePrices } from './prices.ts';
import { measureProductEditor } from './product-editor.ts';
import { measureProgram } from './program.ts';
import { measureSales } from './sales.ts';
import { measureSaves } from './saves.ts';
import { measureScaleLabels } from './scale-labels.ts';
import { measureSearch } from './search.ts';
import { measureStartUp } from './start-up.ts';
import { measureTill } from './till.ts';
import { measureTillFaults } from './till-faults.ts';

// What the product promises in figures. These are measurements for people to read, not tests: machines differ.
const benches: Record<string, Bench> = {
  program: measureProgram,
  'main-page': measureMainPage,
  'start-up': measureStartUp,
  decorators: measureDecorators,
  'product-editor': measureProductEditor,
  inquiry: measureInquiry,
  'phone-search': measurePhoneSearch,
  search: measureSearch,
  load: measureLoad,
  prices: measurePrices,
  dollars: measureDollars,
  calculators: measureCalculators,
  payroll: measurePayroll,
  till: measureTill,
  sales: measureSales,
  payments: measurePayments,
  'scale-labels': measureScaleLabels,
  curves: measureCurves,
  saves: measureSaves,
  'till-faults': measureTillFaults,
  'power-cuts': measurePowerCuts,
  labels: measureLabels,
  'first-visits': measureFirstVisits,
};
/** Each takes ten minutes or more. */
const onlyWhenAsked = ['saves', 'till-faults', 'power-cuts', 'labels', 'first-visits'];

const asked = process.argv.slice(2);
const unknown = asked.filter((name) => !(name in benches));
if (unknown.length) {
  console.error(`There is no bench "${unknown[0]}". There are: ${Object.keys(benches).join(', ')}.`);
  process.exit(1);
}

const removeShops = await prepareShops();
const browser = await chromium.launch({ executablePath: chromiumPath(), args: chromiumArguments });
try {
  for (const [name, measure] of Object.entries(benches)) {
    // Without arguments 18 of the 23 run, all but the long ones. With arguments exactly those run,
    // long ones too, but in the order of the table: "search program" still begins with program.
    if (asked.length ? !asked.includes(name) : onlyWhenAsked.includes(name)) continue;
    console.log(`\n${name}`);
    try {
      for (const figure of await measure(browser)) print(figure);
    } catch (error) {
      // The others needn't be begun again for it.
      console.error(error);
      // Unlike process.exit, this lets the remaining benches and the finally block run, and the
      // process still ends with a failure code.
      process.exitCode = 1;
    }
  }
} finally {
  await browser.close();
  removeShops();
}

function print({ name, value, unit, aim }: Figure): void {
  // One decimal below 100 and none from there on: 7.25 keeps a decimal, 1234.5 doesn't. NaN isn't
  // below 100 and is printed as it is. A name longer than 72 characters isn't cut; it pushes its
  // figure to the right.
  const digits = value < 100 ? 1 : 0;
  console.log(`  ${name.padEnd(72)} ${value.toFixed(digits).padStart(9)} ${unit}${aim ? `   (${aim})` : ''}`);
}
