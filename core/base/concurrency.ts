/**
 * Works on at most `limit` items at a time, and answers the results in the order of the items. A failure is raised only
 * when all work has ended, so that none goes on behind the back of whoever handles it.
 */
export async function mapWithConcurrency<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<Result>,
) {
  const results: Result[] = [];
  const unstarted = items.entries();
  async function worker() {
    for (const [place, item] of unstarted) results[place] = await work(item);
  }
  const workers = Array.from({ length: Math.max(1, Math.min(limit, items.length)) }, worker);
  await Promise.allSettled(workers);
  await Promise.all(workers);
  return results;
}
