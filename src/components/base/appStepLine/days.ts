/** An event of the timeline. */
export interface Step {
  /** "2026-12-24 08:05:00" */
  time: string;
  lines: string[];
}

/** The days in the order in which they first appear, each with all its steps. */
export function byDay(steps: Step[]) {
  const days = new Map<string, Step[]>();
  for (const step of steps) {
    const date = step.time.slice(0, 10);
    days.set(date, [...(days.get(date) ?? []), step]);
  }
  return [...days].map(([date, steps]) => ({ date, steps }));
}
