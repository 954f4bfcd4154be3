import { randomUUID } from 'node:crypto';
import { changeOf, PASSWORD, request, TestDevice, taskPayload } from '../../service/testDevice';

// An account as people have them after a while: with long names, and with others.

export const NAME = 'konstancija.petrauskaite-vaitkuviene';

const PEOPLE = {
  me: { email: NAME, username: 'konstancija.petrauskaite', displayName: 'Konstancija Petrauskaitė-Vaitkuvienė' },
  editor: {
    email: 'aleksandras.kazlauskas',
    username: 'aleksandras.kazlauskas',
    displayName: 'Aleksandras Kazlauskas',
  },
  guest: { email: 'maximiliane.hohenstein-zu-schwarzenberg', username: 'maximiliane.hohenstein', displayName: '' },
};
export const OTHER_USERNAME = PEOPLE.editor.username;
const LISTS = {
  house: 'Weekend house renovation and garden',
  trip: 'Kelionė aplink Baltijos jūrą vasarą',
  choir: 'Rehearsals of the neighbourhood choir',
};

const TASK = 'Ask the neighbours whether they can lend us their long ladder until Sunday';

/** Names and tasks that are longer than their line end with it. */
export const isLongContent = (text: string): boolean =>
  [...Object.values(PEOPLE).map(({ username }) => username), ...Object.values(LISTS), TASK].some((long) =>
    text.includes(long.slice(0, 12)),
  );

const dayAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();

/** Gives the ids of a list that the account shares, and of one that is shared with it. */
export async function createBusyAccount(port: number): Promise<{ shared: string; joined: string }> {
  const signUp = async ({ email, ...person }: typeof PEOPLE.me) => {
    const account = { ...person, email: `${email}@example.com`, password: PASSWORD, createdAt: dayAgo(90) };
    await request(port, 'POST', '/__test/accounts', { ...account, flags: { debug_menu: true } });
    return TestDevice.signIn(port, email);
  };
  const [me, editor, guest] = await Promise.all([PEOPLE.me, PEOPLE.editor, PEOPLE.guest].map(signUp));
  const ids = { house: randomUUID(), trip: randomUUID(), choir: randomUUID() };
  const listOf = (name: keyof typeof LISTS, sortKey: string) =>
    changeOf('list', ids[name], 'insert', { list: LISTS[name], color: '#61BD65', sortKey });
  await me.push(listOf('house', 'a5'));
  await editor.push(listOf('trip', 'a6'), listOf('choir', 'a7'));
  const { shareId } = await me.share(ids.house, editor, 'editor');
  await me.call('POST', `/shares/${shareId}/members`, { userId: guest.user.id, role: 'viewer' });
  await me.call('POST', `/shares/${shareId}/members`, {
    email: 'hausverwaltung.schwarzenberg@nachbarschaft.example.com',
    role: 'editor',
  });
  await editor.share(ids.trip, me, 'editor');
  const { data } = await editor.call('POST', '/shares', { resourceType: 'list', resourceId: ids.choir });
  await editor.call('POST', `/shares/${data.share.id}/members`, { userId: me.user.id, role: 'editor' });

  const done = Array.from({ length: 40 }, (_, index) => {
    const at = dayAgo(index * 2);
    const fields = { completed: true, completedDate: at, completedUpdatedAt: at, dateString: at.slice(0, 10) };
    return changeOf('task', randomUUID(), 'insert', taskPayload({ at, ...fields }), at);
  });
  await me.push(...done);
  const today = dayAgo(0).slice(0, 10);
  const assigned = [TASK, 'Paint'].map((text) =>
    changeOf(
      'task',
      randomUUID(),
      'insert',
      taskPayload({
        text,
        listId: ids.house,
        dateString: today,
        firstDueDate: today,
        assigneeUserIds: [me.user.id],
        assigneesUpdatedAt: dayAgo(0),
      }),
    ),
  );
  await editor.push(...assigned);
  const entry = {
    type: 'reminder_rang',
    dedupeKey: 'ladder',
    title: 'Return the long ladder to our friendly neighbours',
    body: '',
  };
  await me.call('POST', '/notifications/entries', {
    entries: [
      { ...entry, data: { taskId: randomUUID(), time: dayAgo(1), at: dayAgo(1), text: entry.title } },
      {
        type: 'day_summary',
        dedupeKey: 'day',
        title: '',
        body: '',
        data: { date: dayAgo(1).slice(0, 10), close: { done: 13, carriedOn: 12 } },
      },
    ],
  });
  return { shared: ids.house, joined: ids.trip };
}
