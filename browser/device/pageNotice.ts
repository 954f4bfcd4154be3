import './pageNotice.css';
import type { Notice } from './notices';

const shown = new Map<string, HTMLElement>();

function area(): HTMLElement {
  const found = document.getElementById('notices');
  if (found) return found;
  const created = document.createElement('div');
  created.id = 'notices';
  created.setAttribute('role', 'status');
  document.body.append(created);
  return created;
}

function part(tag: string, className: string, text: string): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  return element;
}

/** A banner at the top of the page. It stays until the user deals with it, since a reminder may ring unseen. */
export function showPageNotice({ id, title, body, link }: Notice, openLink: (link: string) => void): void {
  const banner = part('div', 'notice', '');
  const remove = () => {
    banner.remove();
    shown.delete(id);
  };

  const open = part('button', 'notice-open', '');
  open.append(part('strong', 'notice-title', title), part('span', 'notice-body', body));
  open.onclick = () => {
    remove();
    openLink(link);
  };
  const close = part('button', 'notice-close', '×');
  close.setAttribute('aria-label', 'Dismiss');
  close.onclick = remove;
  banner.append(open, close);

  shown.get(id)?.remove();
  shown.set(id, banner);
  area().prepend(banner);
}
