import assert from 'node:assert/strict';
import { test } from 'node:test';
import { listSshHosts } from '../../../../src/core/remote/settings/sshHosts.js';
import { RemoteMachine } from '../../../support/remoteMachine.js';

test('the hosts come in the order in which the client reads them, each once and without patterns', async (t) => {
  const machine = RemoteMachine.of(t);
  assert.deepEqual(await listSshHosts(machine.home), []);
  const config = [
    '\uFEFFHost a b # note',
    'HostName no',
    'Include conf.d/*.c?nf "~/more hosts" none',
    'host=x#y',
    'HOST = a z',
  ];
  machine.append('.ssh/config', config.join('\r\n'));
  machine.append('.ssh/conf.d/2.conf', 'Host two *.example !not a,b "with blank" -o\nInclude config');
  machine.append('.ssh/conf.d/1.conf', 'Host "one');
  machine.append('.ssh/conf.d/.hidden.conf', 'Host hidden');
  machine.append('more hosts', 'Host k@more');
  assert.deepEqual(await listSshHosts(machine.home), ['a', 'b', 'one', 'two', 'k@more', 'x#y', 'z']);
});

test('no more than 64 files are read', async (t) => {
  const machine = RemoteMachine.of(t);
  machine.append('.ssh/config', 'Include d/*');
  for (let i = 0; i < 70; i++) machine.append(`.ssh/d/${i}`, `Host h${i}`);
  assert.equal((await listSshHosts(machine.home)).length, 63);
});
