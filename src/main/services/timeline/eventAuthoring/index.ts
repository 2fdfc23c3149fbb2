/** The author's changes to the timeline. Each refuses before it writes, and is one entry of the event's History. */

export { createAuthoredEvent, deleteEventAndLinks, updateEvent } from './edits';
export { listNamedOnly, markNamedOnly, markPresent, stampSubjectPresence, unstampSubjectPresence } from './presence';
export { undoEventEdit } from './undo';
