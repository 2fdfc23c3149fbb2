/** The sources of terrain that was cut from the outlines that ship with the application. */
export const COUNTRY_BASEMAP_SOURCE = 'naturalearth-50m';
export const MARINE_BASEMAP_SOURCE = 'naturalearth-marine-50m';
