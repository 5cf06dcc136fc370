import type { Id } from '../../contract/values';

interface Places {
  /** How many work at once. */
  all: number;
  /** How many of these one person may take. */
  ofOne: number;
}

interface Waiting {
  asker: Id;
  begin(): void;
}

/** Lets a few begin at a time, each person in turn: whoever asks much waits for himself. */
export class FairTurns {
  private readonly waiting: Waiting[] = [];
  private readonly working: Id[] = [];
  /** Who has had a turn and wants more; whose is longest ago comes first. */
  private readonly served = new Set<Id>();

  constructor(private readonly places: Places) {}

  /** `asker` is the account, or whatever else takes turns with others. */
  async take<Result>(asker: Id, work: () => Promise<Result>): Promise<Result> {
    const leave = await this.enter(asker);
    try {
      return await work();
    } finally {
      leave();
    }
  }

  /** Answers, when the turn has come, what ends it. */
  enter(asker: Id): Promise<() => void> {
    return new Promise((resolve) => {
      this.waiting.push({ asker, begin: () => resolve(() => this.leave(asker)) });
      this.letIn();
    });
  }

  /** What this person has at work and waiting. */
  countOf(asker: Id): number {
    return this.workingFor(asker) + this.waiting.filter((other) => other.asker === asker).length;
  }

  private letIn(): void {
    while (this.working.length < this.places.all) {
      const next = this.next();
      if (!next) return;
      this.waiting.splice(this.waiting.indexOf(next), 1);
      this.working.push(next.asker);
      this.served.delete(next.asker);
      this.served.add(next.asker);
      next.begin();
    }
  }

  private leave(asker: Id): void {
    this.working.splice(this.working.indexOf(asker), 1);
    if (this.countOf(asker) === 0) this.served.delete(asker);
    this.letIn();
  }

  private next(): Waiting | undefined {
    const served = [...this.served];
    const ready = this.waiting.filter(({ asker }) => this.workingFor(asker) < this.places.ofOne);
    const [first] = ready.sort((one, other) => served.indexOf(one.asker) - served.indexOf(other.asker));
    return first;
  }

  private workingFor(asker: Id): number {
    return this.working.filter((other) => other === asker).length;
  }
}
