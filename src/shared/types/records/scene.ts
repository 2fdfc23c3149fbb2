/** A scene as the bible knows it, under the title that a reading gave it. */
export interface SceneProfile {
  name: string;
  synopsis: string;
  setting: string;
  timeOfDay: string;
  pov: string;
  mood: string;
  storyFunction: string;
  participants: string[];
}

/** Where a scene lies in the manuscript, as far as that is known. */
export interface ScenePlacement {
  chapterId: string | null;
  documentId: string | null;
  charStart: number | null;
  charEnd: number | null;
}

export interface ScenePresenceRow {
  participants: string[];
  /** Those of the participants whom the text only names. */
  mentioned: string[];
  /** The fingerprint of the read that said so, or the author's mark; null while nobody has. */
  presenceReadKey: string | null;
}

export interface PlacedSceneProfile extends SceneProfile, ScenePlacement, ScenePresenceRow {
  presenceReadModel: string | null;
}
