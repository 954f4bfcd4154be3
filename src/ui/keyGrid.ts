/**
 * Properties for a grid of buttons with a roving tabindex: the Tab key stops at a single button, the selected one if
 * there is one, and the arrow keys lead to the others.
 */
export const keyGrid = (columns: number) => ({ dataSet: { columns } }) as object;
