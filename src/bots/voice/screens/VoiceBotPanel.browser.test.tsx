/*
 * Runs the panel in a real browser over a session from createBotScene, with the test itself
 * answering or cutting the requests and pushing channel events. Each test opens the kitchen panel
 * first, then checks what the person sees after an answer, an event or some typing. The order of
 * these steps is the subject: a failure before a state, an event over half-typed settings, text
 * typed while a request is under way.
 */
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { botState, CONFIG, createBotScene } from '../testing/botScene';
import { VoiceBotPanel } from './VoiceBotPanel';

/**
 * The exact match keeps a longer label that merely contains this text from being found as well.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Locators search again on use, so they can be made before anything is rendered and still work
 * after a reopen.
 */
const name = page.getByLabelText('Имя бота');
const prompt = page.getByPlaceholder('Написать реплику боту');

async function open() {
  const scene = createBotScene();
  const bot = scene.createBot();
  scene.joinCall();
  bot.showPanel('kitchen');
  const panel = <VoiceBotPanel botSession={bot} roomId="kitchen" joined muted={false} compact />;
  const { rerender } = await render(panel);
  // Rendering something else unmounts the panel and drops its component state, while the bot
  // session lives on. What is still there afterwards must come from the session.
  const reopen = async () => {
    await rerender(<div />);
    await rerender(panel);
  };
  return { ...scene, reopen };
}

it('can call the bot although no state has loaded, but not without a configured service', async () => {
  const { request, channel } = await open();
  await expect.element(page.getByText('Загрузка состояния бота...')).toBeVisible();
  await request('state').answer({}, 500);

  // A blank name is sent as the default one, hence 'Вера' in the request below.
  await name.fill('  ');
  await button('Ведущий').click();
  // The box starts checked when there are no settings, so one click gives bargeIn false.
  await page.getByLabelText('Можно перебивать').click();
  await button('Позвать AI-бота в звонок').click();
  expect(JSON.parse(String(request('join').init.body))).toMatchObject({
    greet: true,
    config: { name: 'Вера', traits: expect.stringMatching(/^Харизматичный/), voiceId: 'svetlana', bargeIn: false },
  });

  await request('join').answer({ error: 'Нет ключа' }, 503);
  channel.receive('voice-bot:state', botState({ active: false, serviceConfigured: false }));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Нет ключа');
  await expect.element(page.getByText('AI-сервис не настроен')).toBeVisible();
  await expect.element(button('Позвать AI-бота в звонок')).toBeDisabled();
});

it("keeps half-typed settings while the bot speaks, and takes somebody's new ones", async () => {
  const { request, channel } = await open();
  await request('state').answer(botState());
  await button('Настройки характера и голоса').click();
  await name.fill('Над');

  // The config is unchanged here, so the draft must stay.
  channel.receive('voice-bot:state', botState({ status: 'speaking' }));
  await expect.element(button('Стоп')).toBeVisible();
  await expect.element(name).toHaveValue('Над');

  channel.receive('voice-bot:state', botState({ config: { ...CONFIG, name: 'Люба' } }));
  await expect.element(name).toHaveValue('Люба');
});

it('keeps a typed phrase until it is sent, and what was typed after it', async () => {
  const { request, reopen } = await open();
  await request('state').answer(botState());
  await prompt.fill('Привет');
  await userEvent.keyboard('{Enter}');
  await request('prompt').cut();
  await reopen();
  await expect.element(prompt).toHaveValue('Привет');

  await button('Отправить фразу боту').click();
  // Typed while the first phrase is still on its way: its success may clear only the text that was
  // sent.
  await prompt.fill('Как дела?');
  await request('prompt').answer({});
  await expect.element(prompt).toHaveValue('Как дела?');

  await button('Отправить фразу боту').click();
  await request('prompt').answer({});
  await expect.element(prompt).toHaveValue('');
});

it('shows the newest phrase of a full transcript', async () => {
  const { request, channel } = await open();
  const transcript = Array.from({ length: 24 }, (_, index) => ({ id: `${index}`, text: 'Раньше' }));
  await request('state').answer(botState({ transcript }));
  await expect.element(page.getByRole('log')).toBeVisible();
  const box = page.getByRole('log').element();

  channel.receive('voice-bot:transcript', { roomId: 'kitchen', entry: { id: 'new', text: 'Сейчас '.repeat(60) } });
  await expect.element(page.getByText('Сейчас')).toBeInTheDocument();
  // This is the distance from the lower edge of the view to the end of the content. Below 2 rather
  // than exactly 0, as scrollTop can be fractional.
  await expect.poll(() => box.scrollHeight - box.scrollTop - box.clientHeight).toBeLessThan(2);
});
