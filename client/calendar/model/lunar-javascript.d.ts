/** The almanac that our own reckoning is tested against; no program loads it. */
declare module 'lunar-javascript' {
  interface SolarDay {
    getYear(): number;
    next(days: number): SolarDay;
    toYmd(): string;
  }
  export const Lunar: {
    fromYmd(
      year: number,
      month: number,
      day: number,
    ): {
      getSolar(): SolarDay;
      /** Solar terms from the winter solstice before the lunar year to the spring after it. */
      getJieQiTable(): Record<string, SolarDay>;
    };
  };
}
