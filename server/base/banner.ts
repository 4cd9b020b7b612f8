import * as v from 'valibot';
import { answerAll } from './answer';
import { id } from './shapes';
import { bannersAt, type Banner } from '@/resources/base/banner';

const slides = (...names: string[]): Banner[] =>
  names.map((name, index) => ({
    ...{ imgUrl: `/images/banners/${name}.png`, link: String(index + 1), linkType: 0 },
  }));

const pages = ['sorting', 'reading-corner', 'pickup'];

/** By the place in the app where they turn: 1 is the home tab, 5 and 9 are the recycling homes. */
const banners: Record<number, Banner[]> = {
  1: pages.map((page, index) => ({
    ...{ imgUrl: `/images/banners/home-${index + 1}.png`, link: `/service/${page}`, linkType: 0 },
  })),
  5: slides('partner-1', 'partner-2'),
  9: slides('partner-1', 'partner-2', 'partner-3'),
};

answerAll(bannersAt, v.object({ typeId: id() }), ({ asked }) => ({ list: banners[asked.typeId] ?? [] }));
