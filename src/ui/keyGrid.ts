/**
 * Properties for a grid of buttons with that many columns and a roving tabindex: the Tab key stops at one of them, the
 * pressed one if there is one, and the arrow keys lead to the others.
 */
export const keyGrid = (columns: number) => ({ dataSet: { columns } }) as object;
