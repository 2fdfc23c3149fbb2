/** Every writing run leaves one folder: what was asked, what was sent, what came back. Its prose is kept nowhere else. */
export * from './folders';
export * from './reading';
export * from './writing';
