import assert from 'node:assert/strict';
import { describe, test } from 'node:test';
import { type RunningTavolen, startTavolen } from '../support/app';
import { newProject } from '../support/steps';
import { until } from '../support/until';

const CANCEL = 0;
const CLOSE_PROJECT = 1;

describe('a workspace that does not answer', { concurrency: true }, () => {
  test('can be closed when it never acknowledges the close button', async (t) => {
    const app = await startTavolen({ dialogs: [CANCEL, CLOSE_PROJECT] });
    t.after(app.close);
    const workspace = await newProject(app);
    // The newest listener is the only one.
    await workspace.evaluate(() => {
      PageBridge.onAppCloseRequest(() => {});
    });

    await workspace.close({ runBeforeUnload: true });
    await until('the first box', () => boxes(app).length === 1);
    assert.equal(workspace.isClosed(), false);

    await workspace.close({ runBeforeUnload: true });
    await app.page('start');
    await until('the end of the workspace', () => workspace.isClosed());
    assert.equal(boxes(app).length, 2);
  });

  test('can be closed by starting again when it hangs', async (t) => {
    const app = await startTavolen({ dialogs: [CLOSE_PROJECT] });
    t.after(app.close);
    const workspace = await newProject(app);
    const hanging = workspace.evaluate(() => {
      const end = performance.now() + 60_000;
      while (performance.now() < end);
    });
    hanging.catch(() => {});

    await app.secondStart();
    await app.page('start');
    await until('the end of the workspace', () => workspace.isClosed());
    assert.equal(boxes(app).length, 1);
  });
});

function boxes(app: RunningTavolen): string[] {
  return app.log.filter((line) => line.startsWith('[dialog] ') && line.includes('Close Project'));
}
