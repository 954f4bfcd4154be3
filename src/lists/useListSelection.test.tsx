import { renderToStaticMarkup } from 'react-dom/server';
import { Provider } from 'react-redux';
import { expect, test } from 'vitest';
import { openTestApp } from '../../tests/testApp';
import { getState, getStore } from '../store/access';
import { useListSelection } from './useListSelection';

let press: ReturnType<typeof useListSelection>['onPress'];

function Bar() {
  press = useListSelection({
    filterList: getState().lists.lists,
    beginTravel: () => {},
    pendingTarget: { current: null },
    isExiting: (id) => id === 'gone',
  }).onPress;
  return null;
}

test('the pill of a deleted list takes no press on its way out, not by a key or a screen reader either', async () => {
  await openTestApp({ lists: [{ id: 'gone' }, { id: 'stays' }] });
  renderToStaticMarkup(
    <Provider store={getStore()!}>
      <Bar />
    </Provider>,
  );
  const shownAfter = (id: string) => {
    press(getState().lists.lists.find((list) => list.id === id)!);
    return getState().nonPersistent.activeFilterId;
  };
  expect([shownAfter('gone'), shownAfter('stays')]).toEqual([null, 'stays']);
});
