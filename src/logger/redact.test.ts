import { Readable } from 'node:stream';
import { describe, expect, it } from 'vitest';
import { rememberLogin } from './logins';
import { rememberPupil } from './pupilWords';
import { redact } from './redact';

describe('redact', () => {
  it.each([
    ['header', 'Cookie: a=secret-1; RAVOZO=secret-2 sent', 'Cookie: *** sent'],
    ['cookie text', 'login RAVOZO=secret-1;other=secret-2', 'login RAVOZO=***'],
    ['bearer', 'Authorization: Bearer secret.abc-1 ok', 'Authorization: *** ok'],
    ['query', 'wss://h/elive?secsign=secret%2B1&room=5#x', 'wss://h/elive?secsign=***&room=5#x'],
    ['nested address', '{"url":"https://h/a?id=1&auth_key=secret"}', '{"url":"https://h/a?id=1&auth_key=***"}'],
    ['encoded JSON', 'https://h/?d=%7B%22token%22%3A%22secret%22%7D', 'https://h/?d=%7B%22token%22%3A%22***%22%7D'],
    ['user in an address', 'http://pupil:secret@host/x', 'http://pupil:***@host/x'],
    ['JSON', '{"token" : "sec\\"ret", "id":1}', '{"token" : "***", "id":1}'],
    ['JSON in JSON', '{"a":"{\\"connSign\\":\\"secret\\",\\"b\\":2}"}', '{"a":"{\\"connSign\\":\\"***\\",\\"b\\":2}"}'],
    ['JSON number', '{"tel":13812345678,"total":17179869184}', '{"tel":"***","total":17179869184}'],
    ['cookie record', 'set {"url":"u","name":"sid","value":"secret"}', 'set {"url":"u","name":"sid","value":"***"}'],
    ['stored pair', '[{"key":"userToken","val":"secret"}]', '[{"key":"userToken","val":"***"}]'],
    ['phone', '号码13812345678,+86 199-1234-5678', '号码***,***'],
    ['phone behind an id', 'uid: 1234 13812345678', 'uid: 1234 ***'],
    ['identity card', '证件号码11010519491231002X, "110105491231002"', '证件号码***, "***"'],
    [
      'record of a pupil',
      '{"uname":"小满","sex":2,"ipAddress":"杭州"} nickName: 小满',
      '{"uname":"***","sex":"***","ipAddress":"***"} nickName: ***',
    ],
    ['phone on a new line of JSON', '"x\\n13812345678"', '"x\\n***"'],
    ['picture', `data:image/png;base64,${'QUJD'.repeat(50)}`, 'data:image/png;base64,<200 characters>'],
    ['bare PNG', `show("iVBORw0KGgo${'A'.repeat(189)}")`, 'show("<200 characters>")'],
    ['bare JPEG', `/9j/${'A'.repeat(196)}`, '<200 characters>'],
  ])('masks a secret in text: %s', (_name, text, expected) => {
    expect(redact(text)).toBe(expected);
  });

  it.each([
    'set-cookie',
    'authKey',
    'connSign',
    'phone',
    'id_card_no',
    'smsCode',
    'parentName',
    'avatar',
    'ip_address',
  ])('masks a text that only the name %s makes secret', (name) =>
    expect(redact(`{"${name}":"some"}`)).toBe(`{"${name}":"***"}`),
  );

  it.each([
    '{"design":"blue","queryKey":"a","microphone":"USB","signalId":12,"tokenType":6,"isSign":true}',
    '[2026-03-05 14:07:12] time 1767225600123, md5 a13812345678bc, ratio 0.13812345678, 150 1920 1080',
    'https://h/a?key=pcStudentGlobalConfig&sign=1',
    '{"name":"cover","data":"x.png"}',
    'lessonId=13812345678&t=1 {"uids":["13812345678","13912345678"]} \\"roomId\\":\\"13812345678\\" lecture/13812345678/1.json',
    'started at 17984107050.123, key 13812345678_17984107050, trace 110105194912310021, {"msgId":"110105491231002"}',
  ])('leaves what is no secret: %s', (text) => {
    expect(redact(text)).toBe(text);
  });

  it('masks what pages have stored about the pupil, under any name', () => {
    const user = {
      studentName: '陈小满',
      uname: '小满',
      city: '杭州',
      birthday: '2017-05-21',
      sex: 2,
      parentName: 'Li',
    };
    rememberPupil({ type: 'writefile', name: 'user', data: JSON.stringify({ lesson: '分数', user }) });
    const line = {
      name: '陈小满',
      text: 'Li: 小满，你好！ 2017-05-21 2 分数',
      link: `/a?n=${encodeURIComponent('杭州')}`,
    };
    expect(redact(line)).toEqual({ name: '***', text: 'Li: ***，你好！ *** 2 分数', link: '/a?n=***' });
  });

  it('masks a login that the client knows wherever it stands, in every form', () => {
    const plain = '13812345678.aB+9/xY"7==';
    const cookie = encodeURIComponent(plain);
    rememberLogin(cookie);
    const quoted = JSON.stringify(JSON.stringify([plain]))
      .replaceAll('/', '\\/')
      .replaceAll('=', '\\u003d');
    expect(redact(`${cookie}, ${plain}, ${encodeURIComponent(cookie)}, ${cookie.toLowerCase()}`)).toBe(
      '***, ***, ***, ***',
    );
    expect(redact({ seen: [quoted], error: new Error(`no ${plain}`) })).toMatchObject({
      seen: ['"[\\"***\\"]"'],
      error: { message: 'no ***' },
    });
    for (const before of ['', '-', '--']) expect(redact(btoa(before + cookie))).toMatch(/^.{0,4}\*{3}.{4}$/);
  });

  it('masks the logins before the present one, too, and no word that is too short for a login', () => {
    const logins = Array.from({ length: 5 }, (_, number) => `${number}.0123456789abcdef`);
    for (const login of [...logins, 'deleted', '', '%E0%A4%A']) rememberLogin(login);
    expect(redact(`deleted %E0%A4%A: ${logins.join()}`)).toBe('deleted %E0%A4%A: ***,***,***,***,***');
  });

  it('masks in objects by name, at any depth, and keeps the value itself', () => {
    const value = {
      headers: { 'set-cookie': ['a=secret'], Host: 'h' },
      longConnSign: { connSign: 'secret', wsHost: 'h', beat: 5000 },
      cookies: { a: { b: 'secret' } },
      list: [{ name: 'sid', value: 'secret', domain: 'd' }, { tel: 13812345678 }, { sign: 1, password: '' }],
      pupil: { uid: '13812345678', studentName: '陈小满', sex: 2, qq: '' },
    };
    const before = structuredClone(value);
    expect(redact(value)).toEqual({
      headers: { 'set-cookie': ['***'], Host: 'h' },
      longConnSign: { connSign: '***', wsHost: 'h', beat: 5000 },
      cookies: { a: { b: '***' } },
      list: [{ name: 'sid', value: '***', domain: 'd' }, { tel: '***' }, { sign: 1, password: '' }],
      pupil: { uid: '13812345678', studentName: '***', sex: '***', qq: '' },
    });
    expect(value).toEqual(before);
  });

  it('returns something that can be written as JSON for every value', () => {
    const circle: Record<string, unknown> = { id: 1 };
    circle.self = circle;
    const error = Object.assign(new Error('no token=secret'), { code: 'E1' });
    const broken = Object.defineProperty({}, 'x', {
      enumerable: true,
      get: () => {
        throw new Error('no');
      },
    });
    expect(redact([circle, Buffer.from('abc'), new Readable(), 5n, new Date(0)])).toEqual([
      { id: 1, self: '<circular>' },
      '<3 bytes>',
      '<stream>',
      '5',
      '1970-01-01T00:00:00.000Z',
    ]);
    expect(redact(error)).toMatchObject({ message: 'no token=***', code: 'E1' });
    expect(redact(broken)).toBe('<unreadable: no>');
  });

  it('ends for objects that all refer to one another', () => {
    const all: Record<string, unknown>[] = Array.from({ length: 40 }, (_, id) => ({ id }));
    for (const one of all) Object.assign(one, all);
    expect(JSON.stringify(redact(all)).length).toBeLessThan(1e6);
  });
});
