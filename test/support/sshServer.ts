import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import path from 'node:path';
import type { TestContext } from 'node:test';
import type { RemoteMachine } from './remoteMachine.js';

/** A real SSH server on the loopback address, with keys made for it, and the line to it. */
export class SshServer {
  /** While false, the line takes no connection. */
  isReachable = true;
  /** The line breaks once, after the server has sent this many more bytes. */
  breaksAfterBytes = Number.POSITIVE_INFINITY;
  connections = 0;
  readonly #sockets = new Set<Socket>();

  private constructor(private readonly machine: RemoteMachine) {}

  /** From now on the machine is reached with the real client. */
  static async inFrontOf(t: TestContext, machine: RemoteMachine): Promise<SshServer> {
    const ssh = new SshServer(machine);
    const listener = createServer((socket) => ssh.#serve(socket)).listen(0, '127.0.0.1');
    t.after(() => {
      listener.close();
      ssh.breakLine();
    });
    await once(listener, 'listening');
    ssh.#configure((listener.address() as AddressInfo).port);
    return ssh;
  }

  file(name: string): string {
    return path.join(this.machine.folder, name);
  }

  breakLine(): void {
    for (const socket of this.#sockets) socket.resetAndDestroy();
  }

  #configure(port: number): void {
    const { home, tools } = this.machine;
    const write = (name: string, lines: readonly string[]) => writeFileSync(this.file(name), `${lines.join('\n')}\n`);
    for (const key of ['host', 'user'])
      execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', this.file(key)]);
    // Started by root, the server insists on this folder.
    if (process.getuid?.() === 0) mkdirSync('/run/sshd', { recursive: true });
    write('known_hosts', [`lab ${readFileSync(this.file('host.pub'), 'utf8').trim()}`]);
    write('sshd_config', [
      `HostKey ${this.file('host')}`,
      `AuthorizedKeysFile ${this.file('user.pub')}`,
      'StrictModes no',
      'PasswordAuthentication no',
      'KbdInteractiveAuthentication no',
      'X11Forwarding yes',
      'XAuthLocation /bin/true',
      `SetEnv HOME=${home} PATH=${tools}:/usr/bin:/bin`,
    ]);
    write('ssh_config', [
      'Host lab',
      'HostName 127.0.0.1',
      `Port ${port}`,
      'HostKeyAlias lab',
      `UserKnownHostsFile ${this.file('known_hosts')}`,
      `IdentityFile ${this.file('user')}`,
      'IdentitiesOnly yes',
      'KexAlgorithms curve25519-sha256',
      // What users set up for their terminals. The first two would end the connection, as the port is taken.
      'RemoteCommand tmux attach',
      `LocalForward 127.0.0.1:${port} 127.0.0.1:1`,
      'ExitOnForwardFailure yes',
      'ControlMaster auto',
      `ControlPath ${this.file('shared-connection')}`,
      'ForwardX11 yes',
      'ForwardX11Trusted yes',
      'XAuthLocation /bin/true',
      'PermitLocalCommand yes',
      `LocalCommand touch ${this.file('local-command')}`,
    ]);
    this.machine.client(`DISPLAY=:9999 exec ssh -F '${this.file('ssh_config')}' "$@"`);
  }

  /** One server process per connection, as a super server would start it. */
  #serve(socket: Socket): void {
    this.connections += 1;
    if (!this.isReachable) {
      socket.resetAndDestroy();
      return;
    }
    const args = ['-i', '-f', this.file('sshd_config'), '-E', this.file('sshd.log')];
    const server = spawn('/usr/sbin/sshd', args, { stdio: ['pipe', 'pipe', 'ignore'] });
    this.#sockets.add(socket);
    // Either end may be gone first.
    for (const end of [socket, server.stdin]) end.on('error', () => {});
    socket.setNoDelay().pipe(server.stdin);
    server.stdout.on('data', (chunk: Buffer) => {
      this.breaksAfterBytes -= chunk.length;
      if (this.breaksAfterBytes >= 0) {
        socket.write(chunk);
        return;
      }
      this.breaksAfterBytes = Number.POSITIVE_INFINITY;
      this.breakLine();
    });
    server.stdout.on('end', () => socket.end());
    socket.on('close', () => {
      this.#sockets.delete(socket);
      server.stdin.destroy();
      server.stdout.destroy();
    });
  }
}
