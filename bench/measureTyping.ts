import type { Locator } from 'playwright';

const TEXT = 'Увидимся в семь у метро, карта и палатка у меня.';

/** The processor time of the page's main thread, which a busy machine distorts less than the clock. */
export async function measureTyping(field: Locator): Promise<number> {
  const page = field.page();
  const inspector = await page.context().newCDPSession(page);
  await inspector.send('Performance.enable', { timeDomain: 'threadTicks' });
  await field.pressSequentially(TEXT, { delay: 20 });
  const { metrics } = await inspector.send('Performance.getMetrics');
  await inspector.detach();
  await field.clear();
  return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN;
}
