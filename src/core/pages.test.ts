/*
 * Runs the page stack against an imitated browser history with fake timers, and checks which pages
 * somebody sees who goes back step by step. The globals that the pages read are set up once,
 * before `startPages`; stack, history and clock then carry on from test to test. A test opens
 * pages by `open`, starts something that leads on or closes by itself, lets the person act some
 * milliseconds before or after it, and compares the names from `wayHome` with a string, the
 * topmost page first. `wayHome` also brings the stack back to the home page, where the next test
 * begins.
 */
import { createApp, watch } from 'vue';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useAction } from './actions';
import { pageKey, type Page } from './ownPage';
import {
  askPage,
  back,
  bringPage,
  closePage,
  openPage,
  relaunch,
  replacePage,
  stack,
  startPages,
} from './pages';
import { HOME } from './routes';
import { fetchScreen } from './screens';

/** Walks how pages lead on, whatever their person does meanwhile, and each time the whole way back. */

/** Like a real browser's history, it answers a step only later. */
const entries = [{ state: null as unknown, address: `#/${HOME}`, isLate: false }];
/**
 * The index of the current entry. The getters of `location` and `history` read it anew each time,
 * so they follow each step.
 */
let at = 0;
const events = new EventTarget();
/**
 * Overwrites the current entry; what isn't passed stays as it was. The state is cloned, as a
 * browser does, so later changes to the object don't reach the history, and a state with functions
 * throws.
 */
const put = (state: unknown, address = entries[at]!.address, isLate = entries[at]!.isLate) =>
  (entries[at] = { state: structuredClone(state), address, isLate });
/** Whether the last tap still counts. Where it doesn't, iPhones pass over the page below what is pushed. */
const userActivation = { isActive: true };
/**
 * The target is worked out when the timer runs, not at the call: two steps back in the same moment
 * add up to two entries.
 */
const travel = (count: number) =>
  setTimeout(() => {
    // As in a browser, a step beyond either end does nothing, and no `popstate` tells of it.
    if (!entries[at + count]) return;
    at += count;
    events.dispatchEvent(new Event('popstate'));
  }, 5);

/** What pages do as soon as they are in front, by their routes. */
const begin = new Map<string, (page: Page) => unknown>();
/**
 * The async variant also lets promises settle between the timers, so a chain of answer, fetch and
 * history step runs through in one call.
 */
const wait = (time: number) => vi.advanceTimersByTimeAsync(time);
/** So long a page's screen is on its way, and an answer. */
const [SCREEN, ANSWER] = [30, 100];
let isOffline = false;
const answer = () => new Promise((resolve) => setTimeout(resolve, ANSWER));

beforeAll(async () => {
  // Has to come before `startPages`, so that the timers set from then on run only when `wait`
  // moves the clock.
  vi.useFakeTimers();
  // Bound, because `addEventListener` fails without its target as `this`. Listeners for `popstate`
  // thus hear what `travel` dispatches.
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events));
  vi.stubGlobal('document', {
    querySelector: () => null,
    documentElement: { classList: { add() {}, remove() {} } },
  });
  vi.stubGlobal('navigator', { userActivation });
  vi.stubGlobal('location', {
    get hash() {
      return entries[at]!.address;
    },
    get href() {
      return entries[at]!.address;
    },
  });
  vi.stubGlobal('history', {
    get state() {
      return entries[at]!.state;
    },
    go: travel,
    // Leaves out `isLate`, so an entry keeps the mark from when it was pushed, whatever is written
    // into it later.
    replaceState: (state: unknown, _: string, address?: string) => put(state, address),
    pushState(state: unknown, _: string, address = entries[at]!.address) {
      // Moves on by one and cuts off all entries ahead, as a push does in a browser. The new index
      // has no entry yet, so `put` needs all its arguments: its defaults would read from
      // undefined.
      entries.splice(++at);
      put(state, address, !userActivation.isActive);
    },
  });
  // Runs a route's function whenever another page becomes the top one, also when somebody comes
  // back to it. A page that is on top already doesn't set it off.
  watch(
    () => stack.top,
    (page) => page && begin.get(page.route)?.(page),
  );
  const fetch = async () => {
    await new Promise((resolve) => setTimeout(resolve, SCREEN));
    // Asked only after the delay: what counts is whether the network is there when the screen
    // would arrive.
    if (isOffline) throw new Error('no network');
    return {};
  };
  // Not awaited, as nothing moves the clock until `wait` is called.
  void startPages({ atHand: { [HOME]: {} }, fetch, has: async () => true });
  await wait(1000);
});

/** Its screens are fetched anew each time: what has come once is there at once. */
let round = 0;
/**
 * In round 3, `next` is "pages/next/3". Since `round` changes with each test, routes have to be
 * built while a test runs, so the tables below hold functions instead of finished routes.
 */
const route = (name: string) => `pages/${name}/${round}`;
const nameOf = ({ route }: Page) => (route === HOME ? 'home' : route.split('/')[1]!);
// Only these two are reset. A test that changes `isOffline` or `userActivation` has to set it
// back, and has to end on the home page.
beforeEach(() => {
  round++;
  begin.clear();
});

async function open(name: string) {
  void openPage(route(name));
  await wait(SCREEN + 50);
  return stack.top!;
}

/** The pages that somebody sees who only goes back from here. */
async function wayHome() {
  const way = [nameOf(stack.top!)];
  // The limit of nine names ends the loop if going back never reaches the home page; the
  // comparison then fails instead of the test hanging.
  while (way.at(-1) !== 'home' && way.length < 9) {
    void back();
    await wait(1000);
    way.push(nameOf(stack.top!));
  }
  return way.join(' ');
}

/** What a person does on a page. */
const act = (page: Page, job: () => unknown) =>
  createApp({})
    .provide(pageKey, page)
    .runWithContext(() => useAction(job))
    .run();

const toNext = (page: Page) => replacePage(page, route('next'));
/** How a page leads on to the next one. */
const ways: Record<string, (page: Page) => unknown> = {
  'a tap': toNext,
  'an action': (page) => act(page, async () => answer().then(() => toNext(page))),
  'what it has loaded': (page) => answer().then(() => (page.shown ? toNext(page) : undefined)),
  'its own beginning': (page) => {
    // Set for each later time that the page comes to the front. It is in front now, which the
    // watcher has already seen, hence the call below.
    begin.set(page.route, toNext);
    return toNext(page);
  },
};

const goOn = () => openPage(route('other'));
/** What a person does after so long, and their way home from there, by how the page leads on. */
const persons: Record<string, [after: number, act: () => unknown, ...homes: string[]]> = {
  stays: [0, () => {}, 'next below home', 'next below home', 'next below home', 'next below home'],
  'has gone back': [10, back, 'below home', 'next below home', 'below home', 'below home'],
  'goes back before the next page is there': [
    ANSWER + 10,
    back,
    'below home',
    'next below home',
    'below home',
    'below home',
  ],
  'has gone on': [
    10,
    goOn,
    'other lead below home',
    'next other below home',
    'other lead below home',
    // It leads on once somebody comes back to it.
    'other next below home',
  ],
  'goes on before the next page is there': [
    ANSWER + 10,
    goOn,
    'other next below home',
    'next other below home',
    'other lead below home',
    'other next below home',
  ],
};

/**
 * Four ways, five persons and three circumstances make 60 cases. `at` is here the index of the
 * way, not the place in the history: for "an action" it is 1, so "has gone back" expects "next
 * below home".
 */
const cells = Object.keys(ways).flatMap((way, at) =>
  Object.entries(persons).flatMap(([person, [after, doing, ...homes]]) =>
    ['nothing else goes on', 'the page below waits for an answer', 'the page below sends a form'].map(
      (besides) => ({ way, person, besides, after, doing, home: homes[at]! }),
    ),
  ),
);

test.each(cells)(
  '$way leads on, its person $person, and $besides',
  async ({ way, besides, after, doing, home }) => {
    const below = await open('below');
    let lead: Page;
    if (besides.includes('waits')) {
      // The page is opened from within an action of the one below, which stays unfinished while it
      // waits for the result.
      void act(below, () => askPage(route('lead')));
      await wait(SCREEN + 50);
      lead = stack.top!;
    } else {
      // Opening `lead` takes 80 of these 500 ms, so the form ends 420 ms after `lead` is there,
      // well after the person has acted, at 110 ms at the latest.
      const sent = async () => {
        await new Promise((resolve) => setTimeout(resolve, 500));
        await replacePage(below, route('sent'));
      };
      if (besides.includes('sends')) void act(below, sent);
      lead = await open('lead');
    }
    // With 110 ms to wait, an action has had its answer at 100, but the screen of `next` takes 30
    // more. After a tap that screen has long been there, so the same "back" leaves `next` itself.
    void ways[way]!(lead);
    await wait(after);
    void doing();
    await wait(2000);
    // How the form has ended comes to wherever its person is, and nobody comes back to it.
    const expected = besides.includes('sends') ? `sent ${home.replace('below ', '')}` : home;
    // With a form, "next below home" turns into "sent next home": `below` is gone, and its
    // successor is on top.
    expect(await wayHome()).toBe(expected);
  },
);

const browserBack = () => travel(-1);
/** A form that closes by itself once its answer is there, and what its person does `before` or after that. */
const closings: Record<string, [before: number, doing: () => unknown, home: string]> = {
  'nothing more': [0, () => {}, 'below home'],
  '"back" before the answer': [50, browserBack, 'below home'],
  '"back" in the same moment': [0, browserBack, 'below home'],
  'the header’s "back" in the same moment': [0, () => back(), 'below home'],
  '"back" a moment later': [-3, browserBack, 'below home'],
  'a page that opens in the same moment': [0, goOn, 'other below home'],
  'a page that is on its way': [10, goOn, 'other below home'],
  'a page that is open by then': [50, goOn, 'other below home'],
  'one page after the other, as the first takes its time': [
    10,
    () => {
      // `other` is asked for at 90 ms and would be there at 120. The form's answer comes at 100
      // and the call for `last` at 110, both while `other` is still being fetched.
      void goOn();
      setTimeout(() => openPage(route('last')), 20);
    },
    'last below home',
  ],
};

test.each(Object.entries(closings))('a form closes by itself, with %s', async (_, [before, doing, home]) => {
  await open('below');
  const form = await open('form');
  void act(form, async () => answer().then(() => closePage(form)));
  // A negative `before` means after the answer: -3 acts at 103 ms, within the 5 ms that a history
  // step begun at 100 would take.
  await wait(ANSWER - before);
  void doing();
  await wait(1000);
  expect(await wayHome()).toBe(home);
});

test.each([
  ['is still there', () => {}, 'result below home'],
  ['has gone on', () => open('other'), 'result other below home'],
  ['has gone back', () => back(), 'result below home'],
  ['has gone back twice', () => back(2), 'result below home'],
  ['has gone elsewhere', () => relaunch(HOME), 'result home'],
])('a page takes one below it along, and its person %s', async (_, doing, home) => {
  await open('below');
  await open('choice');
  const form = await open('form');
  void doing();
  await wait(SCREEN + 50);
  // The 2 covers `form` and `choice` beneath it, so `choice` is in none of the expected ways home,
  // even where the person has gone on to `other`.
  void replacePage(form, route('result'), {}, {}, 2);
  await wait(100);
  expect(await wayHome()).toBe(home);
});

test('a tab takes nobody away from where they have gone on to', async () => {
  await open('below');
  const form = await open('form');
  await open('other');
  void replacePage(form, HOME);
  await wait(100);
  expect(await wayHome()).toBe('other below home');
  // `wayHome` has ended on the home page, so this form is in front, with nobody further on, and
  // the tab may take over.
  const last = await open('form');
  void replacePage(last, HOME);
  await wait(100);
  expect(nameOf(stack.top!)).toBe('home');
});

test('a tab that follows an answer drops no page that is on its way', async () => {
  await open('below');
  const form = await open('form');
  void act(form, async () => answer().then(() => replacePage(form, HOME)));
  // `other` is asked for at 90 ms and needs until 120, so the answer at 100 falls into its fetch.
  await wait(ANSWER - 10);
  void goOn();
  await wait(1000);
  expect(await wayHome()).toBe('other below home');
});

test('what somebody has to see comes, also where they have tapped it before and gone back', async () => {
  await open('below');
  await open('form');
  // None of these three calls is awaited: the tap, the page that has to be seen and the step back
  // meet before any screen has arrived.
  void openPage(route('result'));
  void bringPage(route('result'));
  void back();
  await wait(1000);
  expect(await wayHome()).toBe('result below home');
});

test('the next page is there at once, and comes to whoever goes back from one that is still on its way', async () => {
  await open('below');
  const form = await open('form');
  void fetchScreen(route('next'));
  await wait(100);
  void act(form, async () => answer().then(() => toNext(form)));
  // `other` starts at 90 ms and would be there at 120. The answer comes at 100, and "back" is
  // pressed at 105, in between.
  await wait(ANSWER - 10);
  void goOn();
  await wait(15);
  browserBack();
  await wait(1000);
  expect(await wayHome()).toBe('next below home');
});

test('a form that leads to the page right below it closes, wherever its person is by then', async () => {
  const below = await open('below');
  const form = await open('form');
  // `below` must not show up twice on the way home: its route leads to the page that is open
  // already.
  void act(form, async () => answer().then(() => replacePage(form, below.route)));
  await open('other');
  await wait(1000);
  expect(await wayHome()).toBe('other below home');
});

test('a page that is kept opens again after it has ended below others', async () => {
  // Set before the page opens, because the watcher marks it as soon as it is on top.
  begin.set(route('cart'), (page) => (page.kept = true));
  await open('below');
  const cart = await open('cart');
  void act(cart, answer);
  void replacePage(cart, route('next'));
  void goOn();
  await wait(1000);
  void replacePage(stack.top!, route('cart'));
  await wait(1000);
  expect(await wayHome()).toBe('cart below home');
});

test.each(['home', 'below'])('what comes long after the last tap leads back to %s', async (from) => {
  if (from === 'below') await open('below');
  void askPage<string>(route('scanner')).then((text) => openPage(route(text!)));
  await wait(SCREEN + 50);
  userActivation.isActive = false;
  void back(1, 'goods');
  await wait(1000);
  // The tap no longer counted when `goods` came, so a new entry pushed for it would be late. Its
  // address has to stand in an entry that was pushed in time.
  expect(entries[at]).toMatchObject({ address: `#/${route('goods')}`, isLate: false });

  userActivation.isActive = true;
  void openPage(route('slow'));
  await wait(SCREEN - 10);
  // The tap lapses at 20 ms, the screen arrives at 30. An entry pushed only with the screen would
  // be marked as late.
  userActivation.isActive = false;
  await wait(50);
  expect(entries[at]).toMatchObject({ address: `#/${route('slow')}`, isLate: false });
  userActivation.isActive = true;
  expect(await wayHome()).toBe(from === 'below' ? 'slow goods below home' : 'slow goods home');
});

/** After a reload only the history knows of the page below. */
function reloadBelow() {
  // Changes the entry below, but not the stack: under the new key no open page is found, and the
  // route `again` has to be fetched first.
  const { state } = entries[at - 1]!;
  const key = `fetched anew ${round}`;
  entries[at - 1] = { state: { ...(state as object), key }, address: `#/${route('again')}`, isLate: false };
}

test('a form that stays, as the page below it can’t be fetched, is left later', async () => {
  await open('below');
  const form = await open('form');
  reloadBelow();
  isOffline = true;
  void closePage(form);
  await wait(1000);
  // The very same page object, not a new one with the same route.
  expect(stack.top).toBe(form);
  isOffline = false;
  browserBack();
  await wait(1000);
  expect(await wayHome()).toBe('again home');
});

test('a form that stays, as the page below it can’t be fetched, doesn’t come back', async () => {
  await open('below');
  const form = await open('form');
  // Fetched ahead, so that `other` can open while the network is gone.
  void fetchScreen(route('other'));
  await wait(100);
  reloadBelow();
  isOffline = true;
  void closePage(form);
  await wait(1000);
  await open('other');
  isOffline = false;
  expect(await wayHome()).toBe('other again home');
});

test('a form closes by itself after a reload, with "back" before the page below it is there', async () => {
  await open('low');
  await open('below');
  const form = await open('form');
  reloadBelow();
  void closePage(form);
  await wait(10);
  // The screen of `again` needs 30 ms, so this step comes during its fetch. Closing and stepping
  // back together may leave only the form: `again` has to be on the way home.
  browserBack();
  await wait(1000);
  expect(await wayHome()).toBe('again low home');
});

test('whoever goes forward, and back before that page is there, stays where they are', async () => {
  await open('below');
  await open('form');
  void back();
  await wait(100);
  // The entry ahead was the form's. With another address, going forward leads to a page whose
  // screen has to be fetched, and 10 ms are too short for that.
  entries[at + 1]!.address = `#/${route('again')}`;
  travel(1);
  await wait(10);
  void back();
  await wait(1000);
  expect(await wayHome()).toBe('below home');
});

test('whoever opens a page right after another has closed can go back from it at once', async () => {
  await open('below');
  const form = await open('form');
  void closePage(form);
  await wait(20);
  await open('other');
  browserBack();
  await wait(100);
  expect(await wayHome()).toBe('below home');
});
