/** Asks every second until there is an answer, or gives up after so many times. */
export async function keepAsking<T>(question: () => Promise<T>, times: number) {
  for (let asked = 1; ; asked++) {
    const answer = await question();
    if (answer || asked === times) return answer;
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}
