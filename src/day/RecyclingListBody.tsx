import { StoredRows } from '../daylist/StoredRows';
import type { PageProps } from '../home/InfinitePager';
import { DayPageBody } from './NativeDayListBody';

/** Each row reads the store for itself. */
export function RecyclingListBody(props: PageProps) {
  return <DayPageBody {...props} Rows={StoredRows} />;
}
