/**
 * Properties for a view of many buttons in rows of so many, with a roving tabindex: the tab key takes one of them, the
 * pressed one if there is one, and the arrow keys lead to the others.
 */
export const keyGrid = (columns: number) => ({ dataSet: { columns } }) as object;
