import { integer, real, text } from 'drizzle-orm/sqlite-core';
import { books, chapters } from './books';
import { belongsTo, count, flag, id, list, prose, stamp, table, times } from './table';

// The application began as a tool for screenplays. Few of these tables are read today, but series files travel between
// installations with all of them, so they keep their exact shape.

// Several tables have these columns side by side.
const shownAs = () => ({ thumbnailPath: text(), tags: list() });
const position = () => ({ posX: real(), posY: real(), posZ: real() });
const keptForBook = (status: string) => ({
  notes: text(),
  status: text().notNull().default(status),
  bookId: text().references(() => books.id),
  ...times(),
});

export const characters = table('characters', {
  id: id(),
  bookId: belongsTo(() => books.id),
  name: text().notNull(),
  fullName: text(),
  age: text(),
  description: text(),
  primaryLanguage: text().notNull().default('en'),
  ...times(),
});

export const scenes = table('scenes', {
  id: id(),
  chapterId: belongsTo(() => chapters.id),
  sceneNumber: integer().notNull(),
  slugLine: text().notNull(),
  locationType: text().notNull(),
  primaryLocation: text().notNull(),
  subLocation: text(),
  timeOfDay: text().notNull(),
  status: text().notNull().default('draft'),
  levelPath: text(),
  sequencePath: text(),
  durationEstimateFrames: integer(),
  sortOrder: integer().notNull().default(0),
  ...times(),
});

const sceneId = () => belongsTo(() => scenes.id);

export const dialogLines = table('dialog_lines', {
  id: id(),
  sceneId: sceneId(),
  characterId: text().references(() => characters.id),
  characterName: text().notNull(),
  text: text().notNull(),
  parenthetical: text(),
  language: text().notNull().default('en'),
  sortOrder: integer().notNull().default(0),
  durationEstimateFrames: integer(),
});

export const actionBlocks = table('action_blocks', {
  id: id(),
  sceneId: sceneId(),
  text: text().notNull(),
  sortOrder: integer().notNull().default(0),
  durationEstimateFrames: integer(),
});

export const shots = table('shots', {
  id: id(),
  sceneId: sceneId(),
  shotNumber: integer().notNull(),
  description: prose(),
  shotType: text().notNull().default('medium'),
  subjectCharacterId: text().references(() => characters.id),
  cameraPosX: real(),
  cameraPosY: real(),
  cameraPosZ: real(),
  cameraRotX: real(),
  cameraRotY: real(),
  cameraRotZ: real(),
  focalLength: real().notNull().default(35),
  aperture: real().notNull().default(2.8),
  startFrame: integer(),
  endFrame: integer(),
  transition: text().notNull().default('cut'),
  sortOrder: integer().notNull().default(0),
  status: text().notNull().default('draft'),
  ...times(),
});

export const takes = table('takes', {
  id: id(),
  shotId: belongsTo(() => shots.id),
  takeNumber: integer().notNull(),
  outputPath: text(),
  thumbnailPath: text(),
  rating: integer(),
  approved: flag().notNull().default(false),
  notes: text(),
  renderedAt: text(),
  createdAt: stamp(),
});

export const assets = table('assets', {
  id: id(),
  name: text().notNull(),
  assetType: text().notNull(),
  unrealPath: text().notNull(),
  status: text().notNull().default('available'),
  usedInScenes: list(),
  createdAt: stamp(),
});

export const vfxRequirements = table('vfx_requirements', {
  id: id(),
  sceneId: sceneId(),
  description: text().notNull(),
  niagaraSystemPath: text(),
  status: text().notNull().default('planned'),
  sortOrder: integer().notNull().default(0),
});

export const audioRequirements = table('audio_requirements', {
  id: id(),
  sceneId: sceneId(),
  description: text().notNull(),
  audioType: text().notNull(),
  filePath: text(),
  status: text().notNull().default('planned'),
  sortOrder: integer().notNull().default(0),
});

export const directorNotes = table('director_notes', {
  id: id(),
  sceneId: sceneId(),
  shotId: text().references(() => shots.id),
  text: text().notNull(),
  createdAt: stamp(),
});

export const claudeNotes = table('claude_notes', {
  id: id(),
  sceneId: sceneId(),
  shotId: text().references(() => shots.id),
  text: text().notNull(),
  modelUsed: text().notNull().default('sonnet'),
  conversationId: text(),
  createdAt: stamp(),
});

export const decisionLogs = table('decision_logs', {
  id: id(),
  sceneId: text().references(() => scenes.id),
  chapterId: text().references(() => chapters.id),
  action: text().notNull(),
  method: text(),
  params: text(),
  result: text(),
  source: text().notNull(),
  approved: flag().notNull().default(true),
  createdAt: stamp(),
});

export const checkpoints = table('checkpoints', {
  id: id(),
  sceneId: sceneId(),
  label: text().notNull(),
  stateSnapshot: text().notNull().default('{}'),
  createdAt: stamp(),
});

export const conversations = table('conversations', {
  id: id(),
  sceneId: sceneId(),
  messages: list(),
  ...times(),
});

export const writingConversations = table('writing_conversations', {
  id: id(),
  chapterId: belongsTo(() => chapters.id),
  messages: list(),
  ...times(),
});

export const locations = table('locations', {
  id: id(),
  name: text().notNull(),
  description: text(),
  levelPath: text(),
  ...shownAs(),
  locationType: text().notNull().default('EXT'),
  mood: text(),
  timeOfDay: text(),
  actorCount: integer(),
  ...keptForBook('scouted'),
});

export const sceneLocations = table('scene_locations', {
  id: id(),
  sceneId: sceneId(),
  locationId: belongsTo(() => locations.id),
  notes: text(),
  createdAt: stamp(),
});

export const characterAppearances = table('character_appearances', {
  id: id(),
  sceneId: sceneId(),
  characterId: belongsTo(() => characters.id),
  notes: text(),
  status: text().notNull().default('planned'),
  ...times(),
});

export const lightRigs = table('light_rigs', {
  id: id(),
  name: text().notNull(),
  description: text(),
  lightType: text().notNull().default('point'),
  category: text().notNull().default('preset'),
  lights: list(),
  ...shownAs(),
  ...keptForBook('created'),
});

export const sceneLighting = table('scene_lighting', {
  id: id(),
  sceneId: sceneId(),
  lightRigId: belongsTo(() => lightRigs.id),
  actorNames: list(),
  notes: text(),
  createdAt: stamp(),
});

export const lightingTemplates = table('lighting_templates', {
  id: id(),
  name: text().notNull(),
  description: text(),
  genre: text(),
  mood: text(),
  timeOfDay: text(),
  locationType: text(),
  lightSetup: text().notNull().default('{}'),
  colorTemperatureRange: text().notNull().default('{}'),
  keyToFillRatio: real().notNull().default(2),
  keyToRimRatio: real().notNull().default(1.5),
  whenToUse: text(),
  tags: list(),
  isBuiltIn: flag().notNull().default(false),
  status: text().notNull().default('active'),
  ...times(),
});

export const cameraPresets = table('camera_presets', {
  id: id(),
  name: text().notNull(),
  description: text(),
  category: text().notNull().default('static'),
  focalLength: real().notNull().default(35),
  aperture: real().notNull().default(2.8),
  sensorWidth: real().notNull().default(36),
  aspectRatio: text().notNull().default('16:9'),
  dof: real(),
  focusDistance: real(),
  ...shownAs(),
  ...keptForBook('created'),
});

export const cameraMoves = table('camera_moves', {
  id: id(),
  name: text().notNull(),
  description: text(),
  sceneId: text().references(() => scenes.id),
  presetId: text().references(() => cameraPresets.id),
  moveType: text().notNull().default('static'),
  keyframes: list(),
  startFrame: integer(),
  endFrame: integer(),
  interpolation: text().notNull().default('linear'),
  actorName: text(),
  notes: text(),
  status: text().notNull().default('planned'),
  ...times(),
});

export const characterBlockingMarks = table('character_blocking_marks', {
  id: id(),
  sceneId: sceneId(),
  characterId: belongsTo(() => characters.id),
  markName: text().notNull(),
  keyframes: list(),
  notes: text(),
  ...times(),
});

export const shotCompositions = table('shot_compositions', {
  id: id(),
  shotId: belongsTo(() => shots.id),
  cameraMoveId: text().references(() => cameraMoves.id),
  compositionRule: text().notNull().default('rule_of_thirds'),
  subjectPosition: text(),
  headroom: real(),
  leadRoom: real(),
  notes: text(),
  status: text().notNull().default('planned'),
  ...times(),
});

export const soundCues = table('sound_cues', {
  id: id(),
  name: text().notNull(),
  description: text(),
  category: text().notNull().default('sfx'),
  audioType: text().notNull().default('sfx'),
  unrealPath: text(),
  filePath: text(),
  ...shownAs(),
  duration: real(),
  volume: real().notNull().default(1),
  pitch: real().notNull().default(1),
  looping: flag().notNull().default(false),
  attenuationRadius: real(),
  ...keptForBook('cataloged'),
});

export const sceneAudio = table('scene_audio', {
  id: id(),
  sceneId: sceneId(),
  soundCueId: belongsTo(() => soundCues.id),
  actorName: text(),
  ...position(),
  volumeOverride: real(),
  pitchOverride: real(),
  startFrame: integer(),
  endFrame: integer(),
  notes: text(),
  createdAt: stamp(),
});

export const vfxSetups = table('vfx_setups', {
  id: id(),
  name: text().notNull(),
  description: text(),
  category: text().notNull().default('particle'),
  vfxType: text().notNull().default('niagara'),
  unrealPath: text(),
  ...shownAs(),
  parameters: text().notNull().default('{}'),
  ...keptForBook('created'),
});

export const sceneVfx = table('scene_vfx', {
  id: id(),
  sceneId: sceneId(),
  vfxSetupId: belongsTo(() => vfxSetups.id),
  actorName: text(),
  ...position(),
  rotX: real(),
  rotY: real(),
  rotZ: real(),
  scale: real().notNull().default(1),
  autoActivate: flag().notNull().default(true),
  startFrame: integer(),
  endFrame: integer(),
  notes: text(),
  createdAt: stamp(),
});

export const postProcessConfigs = table('post_process_configs', {
  id: id(),
  name: text().notNull(),
  description: text(),
  category: text().notNull().default('color'),
  settings: text().notNull().default('{}'),
  priority: integer().notNull().default(0),
  blendWeight: real().notNull().default(1),
  unrealPath: text(),
  ...shownAs(),
  ...keptForBook('created'),
});

export const productionSchedule = table('production_schedule', {
  id: id(),
  sceneId: sceneId(),
  department: text().notNull(),
  task: text().notNull(),
  priority: text().notNull().default('medium'),
  assignedTo: text(),
  dueDate: text(),
  dependencies: list(),
  notes: text(),
  status: text().notNull().default('pending'),
  ...times(),
});

export const inventoryProjects = table('inventory_projects', {
  id: id(),
  name: text().notNull(),
  projectPath: text().notNull(),
  uprojectFile: text().notNull(),
  contentPaths: list(),
  lastScannedAt: text(),
  totalAssets: count(),
  status: text().notNull().default('pending'),
  errorMessage: text(),
  ...times(),
});

export const savedCredentials = table('saved_credentials', {
  id: id(),
  service: text().notNull().unique(),
  encryptedData: text().notNull(),
  ...times(),
});

export const filmmakingSkills = table('filmmaking_skills', {
  id: id(),
  name: text().notNull(),
  category: text().notNull(),
  scriptPath: text().notNull(),
  description: text(),
  domainTags: list(),
  source: text().notNull().default('imported'),
  pythonRequirements: text(),
  inputsSchema: text(),
  outputsSchema: text(),
  ...times(),
});
