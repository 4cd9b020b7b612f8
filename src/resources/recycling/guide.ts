import { api } from '@/core/api';
import { request, type Answer } from '@/core/request';

/** A question about recycling and its answer, as rich text. */
export interface GuideEntry {
  title: string;
  content: string;
}

export const recyclingGuide = async () =>
  (await request<Answer<GuideEntry[]>>({ url: api.attestation.guide })).data;
