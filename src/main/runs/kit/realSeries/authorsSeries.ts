/** The folders of the series that a run takes when it is told of none. */
export const AUTHORS_SERIES = { main: 'main-series', second: 'second-series', third: 'third-series' } as const;
