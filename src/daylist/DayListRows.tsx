import { memo } from 'react';
import { type DayListRowsProps, useRowsBridge } from './rowsBridge';
import { TolvoDayListContent } from './TolvoDayListContent';
import { useDayListModel } from './useDayListModel';

/** The rows of a day page. The list gets them as one JSON text. */
export const DayListRows = memo(function DayListRows(props: DayListRowsProps) {
  const { frame, settings } = useRowsBridge(props);
  return <TolvoDayListContent {...settings} model={useDayListModel(frame)} />;
});
