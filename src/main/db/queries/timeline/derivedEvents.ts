import type { EventParticipant } from '../../../../shared/types/timeline';
