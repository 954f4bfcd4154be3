import { useMemo } from 'react';
import type { DayListModel } from './dayListModel';
import { RowList, type RowListSettings } from './RowList';

export interface TolvoDayListContentProps extends RowListSettings {
  /** A `DayListModel` as text. */
  model: string;
}

/** The rows of a day, drawn from the text of the page's model alone. */
export function TolvoDayListContent({ model: text, ...settings }: TolvoDayListContentProps) {
  const model = useMemo((): DayListModel => JSON.parse(text), [text]);
  return <RowList {...settings} model={model} />;
}
