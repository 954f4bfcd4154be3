import { useMemo } from 'react';
import type { DayListModel } from './dayListModel';
import { RowList, type RowListSettings } from './RowList';

export interface TolvoDayListContentProps extends RowListSettings {
  /** A `DayListModel` as JSON. */
  model: string;
}

/** Draws the rows of a day from the JSON in `model`. */
export function TolvoDayListContent({ model: text, ...settings }: TolvoDayListContentProps) {
  const model = useMemo((): DayListModel => JSON.parse(text), [text]);
  return <RowList {...settings} model={model} />;
}
