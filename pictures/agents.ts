import { emptyState, type Drawing } from './compose';

/** What captains, region agents and shareholders can be, and the levels of the first. */
export const agentPictures: Record<string, Drawing> = {
  'static/image/mall/agents/bonus': emptyState(['handshake', 'coin', 'potted-plant']),
  'images/mall/agents/region': emptyState(['world-map', 'round-pushpin', 'houses']),
  'static/image/mall/agents/stock': emptyState(['chart-increasing', 'coin', 'potted-plant']),
  'images/mall/agents/levels': emptyState(['trophy', 'coin'], 200, 120),
};
