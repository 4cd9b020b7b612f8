/** Asks every second until the answer is truthy, at most `times` times. */
export async function poll<T>(question: () => Promise<T>, times: number) {
  for (let asked = 1; ; asked++) {
    const answer = await question();
    if (answer || asked === times) return answer;
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}
