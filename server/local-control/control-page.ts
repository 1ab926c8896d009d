/** The page of the control port. Everything it displays is inserted as text, never as markup. */
export const CONTROL_PAGE = `<!doctype html>
<html lang="ru">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Kestrup: локальный сервер</title>
<style>
  body { max-width: 64rem; margin: 2rem auto; padding: 0 1rem; font: 15px/1.5 system-ui; color: #1d1d1f; }
  h1 { font-size: 1.4rem } h2 { margin-top: 2rem; font-size: 1.1rem }
  table { width: 100%; border-collapse: collapse } td, th { padding: .3rem .6rem .3rem 0; text-align: left; border-bottom: 1px solid #e3e3e6; vertical-align: top }
  code, textarea { font: 13px/1.5 ui-monospace, monospace } textarea { width: 100%; height: 14rem; box-sizing: border-box }
  .code { font-size: 1.2rem; font-weight: 600 } .empty { color: #86868b }
</style>
<h1>Kestrup: локальный сервер</h1>
<h2>Письма с кодами</h2><table id="mails"></table>
<h2>Ожидаемые звонки</h2><table id="calls"></table>
<h2>Демонстрационные аккаунты</h2><table id="accounts"></table>
<h2>Переключатели</h2><textarea id="switches" spellcheck="false"></textarea>
<p><button id="save">Применить</button> <span id="saved" role="status"></span></p>
<h2>Последние запросы</h2><table id="log"></table>
<script>
const element = (id) => document.getElementById(id);
const read = async (path) => (await fetch(path)).json();
const change = (method, path, body) => fetch(path, {
  method, headers: { 'Content-Type': 'application/json', 'X-Local-Control': '1' }, body: JSON.stringify(body),
});
function show(id, rows, empty) {
  const displayedRows = rows.length ? rows : [[Object.assign(document.createElement('span'), { className: 'empty', textContent: empty })]];
  element(id).replaceChildren(...displayedRows.map((cells) => {
    const row = document.createElement('tr');
    for (const cell of cells) row.insertCell().append(cell ?? '');
    return row;
  }));
}
const strong = (text) => Object.assign(document.createElement('span'), { className: 'code', textContent: text });
const time = (iso) => new Date(iso).toLocaleTimeString('ru');
async function refresh() {
  const [{ mails }, { pending }, { accounts }, { requests }] = await Promise.all(
    ['/mails', '/phone-calls', '/accounts', '/log'].map(read));
  show('mails', mails.slice(0, 20).map((mail) => [time(mail.at), mail.to, mail.subject, mail.code ? strong(mail.code) : mail.text]), 'Писем нет');
  show('calls', pending.map((call) => {
    const button = Object.assign(document.createElement('button'), { textContent: 'Звонок поступил' });
    button.onclick = async () => { await change('POST', '/phone-calls', { phone: call.phone }); refresh(); };
    return ['+' + call.phone, 'звонит на +' + call.callPhone, button];
  }), 'Никто не ждёт звонка');
  show('accounts', accounts.map((person) => [person.displayName, '@' + person.username, person.email, person.isBot ? 'бот' : person.password ?? 'пароль изменён']), 'Аккаунтов нет');
  show('log', requests.slice(-40).reverse().map((line) => [time(line.at), line.method, line.path, String(line.status ?? ''), line.account]), 'Запросов нет');
}
const loadSwitches = async () => { element('switches').value = JSON.stringify(await read('/switches'), null, 2); };
element('save').onclick = async () => {
  let response;
  try { response = await change('PATCH', '/switches', JSON.parse(element('switches').value)); } catch { /* not JSON */ }
  element('saved').textContent = response?.ok ? 'Готово' : 'Не принято: проверьте значения';
  if (response?.ok) loadSwitches();
};
loadSwitches();
refresh();
setInterval(refresh, 2000);
</script>
</html>
`;
