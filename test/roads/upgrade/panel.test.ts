// An upgrade from the home application's about page.
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Answer, Answerer } from '@school/answers';
import { startSchool } from '@school/server';
import { formFields } from '@school/services/form';
import { INSTALLER, installer, offer, REPORTED, UPGRADE } from '@school/services/upgrade';
import { testPath } from '@test/support/clientSystem';
import { schoolOfFile } from '@test/support/home';
import { startHomeApp } from '../home/homeApp';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile(startSchool);

/** Sets an answer of the school until the test ends or the returned function is called. */
function answers(path: string, answer: Answer | Answerer): () => void {
  const undo = school.answer(path, answer);
  onTestFinished(undo);
  return undo;
}

test('only a genuine installer is downloaded and opened; a failed attempt can be repeated', async () => {
  const app = await startHomeApp(school);
  const { client, person } = app;
  const file = join(client.dataDir, 'downloads/korvaniUpdate.exe');
  const press = (name: string) => person.clicks({ role: 'button', name });
  const opened = async () => (await client.asked()).filter(({ what }) => what !== 'scheme');

  await client.raise('desktop', 'refuses');
  await app.until('localStorage.versionName');
  await app.reload('/about-us');
  await press('检查更新');
  await person.sees('当前版本 1.0.0，您已是最新版本');
  await press('关闭');

  // The client itself also asks this service, and gets another answer.
  const news = offer({ vcname: '2.0 <b>大字</b>' });
  answers(UPGRADE, (request) => (formFields(request).appId === 'velkinora' ? news : undefined));
  async function update(): Promise<void> {
    await press('检查更新');
    await person.sees('当前版本 1.0.0，最新版本2.0 <b>大字</b>，点击更新');
    await press('立即更新');
  }

  let goOn = (): void => undefined;
  const rest = new Promise<void>((done) => (goOn = done));
  const whole = answers(INSTALLER, { body: installer('signed'), rest });
  await update();
  await person.sees('2、回放可以下载到电脑里');
  await person.sees('50%');
  await press('关闭');
  goOn();
  await client.waitFor(() => existsSync(file));
  whole();

  const sound = answers(INSTALLER, { body: installer('stranger') });
  await update();
  await person.sees('升级失败');
  expect([await opened(), existsSync(file)]).toEqual([[], false]);
  await press('下载最新安装包');
  await client.waitFor(async () => (await opened()).length === 1);
  sound();

  // The client stays open because the system refuses to open the installer.
  await press('升级');
  await client.waitFor(async () => (await opened()).length === 2);
  const [link, installed] = await opened();
  expect([link, installed.what]).toEqual([{ what: 'address', value: school.url('static', INSTALLER) }, 'path']);
  expect(await readFile(testPath(installed.value))).toEqual(installer('signed'));
  expect(await app.journal('endUpdate')).toHaveLength(1);
  expect(formFields(await school.waitFor(REPORTED))).toMatchObject({ id: '31', appId: 'velkinora', os: '3' });

  await client.raise('desktop', 'opens');
  await press('关闭');
  await update();
  expect(await client.ended).toMatchObject({ code: 0 });
});
