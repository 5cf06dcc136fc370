/** The two drawings that the page needs at run time too: where a list has nothing to show. */

export const emptyShelf = `<svg class="art" viewBox="0 0 200 84" aria-hidden="true"><path class="a-ghost" d="M28 60V24C28 14 36 14 36 6H46C46 14 54 14 54 24V60M78 60V20H118V60M142 60V34H172V60"/><path class="a-edge" d="M0 61H200V75H0Z"/><path class="a" d="M0 61H200M0 75H200"/><rect class="a-tag" x="76" y="59" width="44" height="19" rx="2"/><path class="a" d="M90 68.5H106"/></svg>`;
export const brokenShelf = `<svg class="art" viewBox="0 0 200 84" aria-hidden="true"><path class="a f-card" d="M62 60V30H84V60M116 60V12H126V24C126 32 136 34 136 42V60"/><path class="a f-edge" d="M0 61H88L94 67L90 71L95 75H0Z"/><path class="a f-edge" d="M200 61H104L109 66L105 70L110 75H200Z"/></svg>`;
