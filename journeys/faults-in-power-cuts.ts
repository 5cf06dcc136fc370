import { Chance } from '../client/core/chance-under-test';
import { CutOffCashier } from './faults-cut-off';
import type { TillHost } from './faults-in-sales';
import { PoweredDevice } from './power-cut';
import { signIn } from './shop';
import { freePort, launchShop } from './shop-process';

export interface CutsOrder {
  seed: number;
  cuts: number;
  /** Side by side, each in a shop of its own. */
  tills: readonly TillHost[];
}

export interface CutsOutcome {
  cuts: number;
  /** Everything that must never happen. */
  wrong: string[];
}

/** Cuts the power of tills in the middle of their work, and compares what is there afterwards with what was done. */
export async function sellThroughPowerCuts({ seed, cuts, tills }: CutsOrder): Promise<CutsOutcome> {
  const outcome: CutsOutcome = { cuts: 0, wrong: [] };
  const chance = new Chance(seed);
  /** Whatever has gone wrong at a till must not count twice: another one takes its place. */
  const work = async (host: TillHost, draws: Chance): Promise<void> => {
    while (outcome.cuts < cuts) {
      await atNewTill(host, draws.branch(), async (cashier) => {
        while (outcome.cuts < cuts) {
          outcome.cuts += 1;
          await cashier.sellUntilCut();
        }
      }).catch((error: unknown) => outcome.wrong.push(`${host}: ${error}`));
    }
  };
  await Promise.all(tills.map((host) => work(host, chance.branch())));
  return outcome;
}

async function atNewTill(
  host: TillHost,
  chance: Chance,
  work: (cashier: CutOffCashier) => Promise<void>,
): Promise<void> {
  const env = { HOST_PORT: String(await freePort()) };
  const shop = await launchShop({ env, ...(host !== 'browser' && { host }) });
  const device = new PoweredDevice(shop);
  try {
    const page = await (await device.switchOn()).newPage();
    await signIn(page, shop);
    await device.switchOff();
    const cashier = new CutOffCashier(device, chance);
    await cashier.start();
    await work(cashier);
    await cashier.finish();
  } finally {
    await device.discard();
    await shop.stop();
  }
}
