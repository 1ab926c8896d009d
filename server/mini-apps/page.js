/** Has a button for every event of the mini app protocol, and displays the replies. */
const element = (id) => document.getElementById(id);
const launchParams = new URLSearchParams(location.hash.slice(1));
const initData = launchParams.get('kpWebAppData') ?? '';

const toggles = {};
/** Returns true on the first call with a name, then the opposite of the previous result. */
const toggle = (name) => {
  toggles[name] = !toggles[name];
  return toggles[name];
};
let lastRequestId = 0;
const nextRequestId = () => String(++lastRequestId);
const createStorageRequest = (method, params) => ({ req_id: nextRequestId(), method, params });
const createRandomColor = () =>
  `#${Math.floor(0x1000000 * Math.random())
    .toString(16)
    .padStart(6, '0')}`;
const bottomButton = (name, text) => () => ({ is_visible: toggle(name), text });

/** Label, event and a function that returns its data. */
const EVENTS = {
  Окно: [
    ['Готово', 'web_app_ready'],
    ['Развернуть', 'web_app_expand'],
    ['Во весь экран', 'web_app_request_fullscreen'],
    ['Обычный размер', 'web_app_exit_fullscreen'],
    [
      'Спросить при закрытии',
      'web_app_setup_closing_behavior',
      () => ({ need_confirmation: toggle('closing') }),
    ],
    ['Свайпы вниз', 'web_app_setup_swipe_behavior', () => ({ allow_vertical_swipe: !toggle('swipes') })],
    ['Закрыть', 'web_app_close'],
  ],
  Кнопки: [
    ['Главная', 'web_app_setup_main_button', bottomButton('main', 'Главная кнопка')],
    ['Вторая', 'web_app_setup_secondary_button', bottomButton('secondary', 'Вторая кнопка')],
    ['Назад', 'web_app_setup_back_button', () => ({ is_visible: toggle('back') })],
    ['Настройки', 'web_app_setup_settings_button', () => ({ is_visible: toggle('settings') })],
  ],
  Вид: [
    ['Цвет шапки', 'web_app_set_header_color', () => ({ color: createRandomColor() })],
    ['Цвет фона', 'web_app_set_background_color', () => ({ color: createRandomColor() })],
    ['Цвет низа', 'web_app_set_bottom_bar_color', () => ({ color_key: 'accent_text_color' })],
    ['Тема', 'web_app_request_theme'],
    ['Размеры', 'web_app_request_viewport'],
    ['Поля экрана', 'web_app_request_safe_area'],
    ['Поля страницы', 'web_app_request_content_safe_area'],
    ['Вибрация', 'web_app_trigger_haptic_feedback', () => ({ type: 'impact', impact_style: 'medium' })],
  ],
  'Люди и чаты': [
    [
      'Выбрать людей',
      'web_app_request_users',
      () => ({ req_id: nextRequestId(), max_quantity: 3, title: 'Кого позвать?', button_text: 'Позвать' }),
    ],
    ['В ленту', 'web_app_share_to_feed', () => ({ text: 'Привет из мини-приложения!' })],
    ['Отправить боту', 'web_app_data_send', () => ({ data: element('note').value || 'пустая заметка' })],
    ['Писать мне', 'web_app_request_write_access'],
    ['Мой телефон', 'web_app_request_phone'],
  ],
  'Окна и ссылки': [
    [
      'Вопрос',
      'web_app_open_popup',
      () => ({
        title: 'Вопрос',
        message: 'Чай или кофе?',
        buttons: [
          { id: 'tea', type: 'default', text: 'Чай' },
          { id: 'coffee', type: 'default', text: 'Кофе' },
          { id: 'nothing', type: 'cancel' },
        ],
      }),
    ],
    ['Сайт', 'web_app_open_link', () => ({ url: 'https://example.com/' })],
    ['Профиль', 'web_app_open_tg_link', () => ({ path_full: '/@echo_demo_bot?startapp=link' })],
    ['На главный экран', 'web_app_add_to_home_screen'],
    ['Уже там?', 'web_app_check_home_screen'],
  ],
  Хранилище: [
    [
      'Записать',
      'web_app_invoke_custom_method',
      () => createStorageRequest('saveStorageValue', { key: 'note', value: element('note').value }),
    ],
    [
      'Прочитать',
      'web_app_invoke_custom_method',
      () => createStorageRequest('getStorageValues', { keys: ['note'] }),
    ],
    ['Имена', 'web_app_invoke_custom_method', () => createStorageRequest('getStorageKeys', {})],
    [
      'Удалить',
      'web_app_invoke_custom_method',
      () => createStorageRequest('deleteStorageValues', { keys: ['note'] }),
    ],
  ],
};

/** Actions that need no event, only permissions that the client grants to the page. */
const PAGE_ACTIONS = [
  ['Камера', 'getUserMedia', () => capture({ video: true })],
  ['Микрофон', 'getUserMedia', () => capture({ audio: true })],
  ['Данные страницы', 'fetch', async () => (await fetch('tides.json')).json()],
  [
    'Ответ бота',
    'fetch',
    async () => {
      const headers = { 'Content-Type': 'application/json' };
      const response = await fetch('answer', { method: 'POST', headers, body: JSON.stringify({ initData }) });
      return response.ok ? 'бот ответил' : (await response.json()).message;
    },
  ],
];

async function capture(kinds) {
  const stream = await navigator.mediaDevices.getUserMedia(kinds);
  const tracks = stream.getTracks();
  for (const track of tracks) track.stop();
  return tracks.map(({ kind }) => kind);
}

function post(eventType, eventData = {}) {
  if (window.KestrupWebviewProxy) {
    window.KestrupWebviewProxy.postEvent(eventType, JSON.stringify(eventData));
  } else if (window.parent !== window) {
    // The server decides which pages may frame this one.
    window.parent.postMessage(JSON.stringify({ eventType, eventData }), '*');
  }
}

function show(name, value) {
  const line = document.createElement('li');
  line.textContent = `${name} ${JSON.stringify(value ?? null)}`;
  element('answers').prepend(line);
}

function receiveEvent(eventType, eventData) {
  if (eventType === 'theme_changed') applyTheme(eventData.theme_params);
  show(eventType, eventData);
}

function applyTheme(theme) {
  for (const [name, value] of Object.entries(theme)) document.body.style.setProperty(`--${name}`, value);
}

function addButton(section, label, name, onClick) {
  const button = document.createElement('button');
  const small = document.createElement('small');
  small.textContent = name.replace('web_app_', '');
  button.append(label, small);
  button.onclick = onClick;
  section.append(button);
}

function addSection(title) {
  const heading = document.createElement('h2');
  heading.textContent = title;
  const section = document.createElement('div');
  section.className = 'buttons';
  element('events').append(heading, section);
  return section;
}

window.Kestrup = { WebView: { receiveEvent } };
window.addEventListener('message', ({ source, data }) => {
  if (source !== window.parent || typeof data !== 'string') return;
  const { eventType, eventData } = JSON.parse(data);
  receiveEvent(eventType, eventData);
});

for (const [title, events] of Object.entries(EVENTS)) {
  const section = addSection(title);
  for (const [label, eventType, createData] of events) {
    addButton(section, label, eventType, () => post(eventType, createData?.()));
  }
}
const pageSection = addSection('Сама страница');
for (const [label, apiName, run] of PAGE_ACTIONS) {
  addButton(pageSection, label, apiName, async () => show(label, await run().catch(({ name }) => name)));
}
const link = document.createElement('a');
link.href = 'elsewhere';
link.append('На чужую страницу');
pageSection.append(link);

const bot = new URLSearchParams(location.search).get('bot');
if (bot) element('title').textContent = `@${bot}`;
const user = JSON.parse(new URLSearchParams(initData).get('user') ?? 'null');
const startParam = launchParams.get('kpWebAppStartParam');
element('launch').textContent = [
  user ? `Вас зовут ${user.first_name}` : 'Никто не представился',
  startParam && `параметр «${startParam}»`,
  location.origin,
]
  .filter(Boolean)
  .join(', ');
setInterval(() => {
  element('age').textContent = String(Math.floor(performance.now() / 1000));
}, 1000);
applyTheme(JSON.parse(launchParams.get('kpWebAppThemeParams') ?? '{}'));

// The client responds with the theme, the size and the safe areas: what it sent earlier was lost.
post('iframe_ready');
post('web_app_ready');
