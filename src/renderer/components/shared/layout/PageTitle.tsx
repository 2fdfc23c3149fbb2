import { useEffect } from 'react';
import { say } from '../status/say';

/** A page that shows its frame while it loads draws its title twice, and a chapter again after each edit. */
let lastSaid = '';

/** The first heading of a page. It is said when the page opens, since the focus tells nothing of it. */
export function PageTitle({ children: title, ...look }: { children: string; className: string; dir?: 'auto' }) {
  useEffect(() => {
    const page = `${window.location.hash} ${title}`;
    if (page !== lastSaid) say(`${title}.`);
    lastSaid = page;
  }, [title]);
  return <h1 {...look}>{title}</h1>;
}
