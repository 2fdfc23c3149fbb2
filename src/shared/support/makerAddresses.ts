/** Whoever publishes Taleweft puts their own addresses here. A name that ends in ".invalid" reaches nobody. */

export const SUPPORT_TO = 'support@taleweft.invalid';
export const SUPPORT_CC = 'support-copy@taleweft.invalid';

export const RELEASE_LIST_URL = 'https://taleweft.invalid/releases.json';
/** The site as sentences name it. */
export const RELEASE_SITE = new URL(RELEASE_LIST_URL).host;
