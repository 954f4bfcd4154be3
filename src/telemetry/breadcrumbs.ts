/** A recent event, such as a change of screen or a request. Error reports include the latest ones. */
export interface Breadcrumb {
  t: string;
  cat: string;
  msg: string;
  data?: unknown;
}

const MAX_CRUMBS = 50;
const crumbs: Breadcrumb[] = [];

export function pushCrumb(crumb: Breadcrumb): void {
  if (crumbs.length >= MAX_CRUMBS) crumbs.shift();
  crumbs.push(crumb);
}

/** A copy of all breadcrumbs, oldest first. */
export function snapshotCrumbs(): Breadcrumb[] {
  return crumbs.slice();
}
