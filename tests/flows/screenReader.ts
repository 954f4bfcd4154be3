import type { CDPSession, Locator, Page } from 'playwright-core';

/** What a screen reader finds: a text or a control that has a name. */
export interface Stop {
  role: string;
  name: string;
  hasFocus: boolean;
  /** Of its element, for as long as that lives. */
  id: number;
}

export async function startReader(page: Page): Promise<CDPSession> {
  const reader = await page.context().newCDPSession(page);
  await reader.send('Accessibility.enable');
  return reader;
}

export async function stopsOf(reader: CDPSession): Promise<Stop[]> {
  const { nodes } = await reader.send('Accessibility.getFullAXTree');
  return nodes.flatMap(({ ignored, role, name, properties, backendDOMNodeId: id }) =>
    ignored || !name?.value || !id || /^(RootWebArea|InlineTextBox)$/.test(role?.value)
      ? []
      : {
          role: role?.value,
          name: name.value,
          hasFocus: !!properties?.some((property) => property.name === 'focused' && property.value.value),
          id,
        },
  );
}

/** With the events of Chromium's own press for a screen reader, which gives the focus first. */
export const pressAsReader = (target: Locator): Promise<void> =>
  target.evaluate((element: HTMLElement) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const place = { clientX: left + width / 2, clientY: top + height / 2, bubbles: true, cancelable: true, detail: 1 };
    element.focus();
    for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
      const Kind = /mouse/.test(type) ? MouseEvent : PointerEvent;
      element.dispatchEvent(new Kind(type, { ...place, pointerId: 1, pointerType: 'mouse', isPrimary: true }));
    }
  });
