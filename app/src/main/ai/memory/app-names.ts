// The processes that are never offered, and the names by which people know the others.

import { escapePattern } from '../../../common/text.ts'

/** Whole names in any case; "…" stands for anything, "#" for any digits. */
function anyOf(list: string) {
  const names = list.trim().split(/,\s+/).map(escapePattern).join('|')
  return new RegExp(`^(?:${names.replaceAll('…', '.*').replaceAll('#', '\\d*')})$`, 'i')
}

/** The desktop, and the parts of macOS that a person sees as apps. */
export const MAC_KEEP = anyOf(`
  Finder, Dock, SystemUIServer, ControlCenter, NotificationCenter, loginwindow, WindowManager, Spotlight,
  universalAccessAuthWarn, AirPlayUIAgent, TextInputMenuAgent, Siri, Wallpaper, CoreServicesUIAgent, Window Server`)

/** Windows itself. */
export const WIN_KEEP = anyOf(`
  explorer, dwm, csrss, winlogon, wininit, lsass, services, svchost, smss, fontdrvhost, sihost, taskhostw, ctfmon,
  RuntimeBroker, SearchHost, SearchIndexer, StartMenuExperienceHost, ShellExperienceHost, TextInputHost,
  SecurityHealth…, MsMpEng, NisSrv, audiodg, spoolsv, System, Idle, Registry, Memory Compression, LockApp,
  ApplicationFrameHost, SystemSettings, conhost, dllhost, WmiPrvSE, Widgets, WidgetService, PhoneExperienceHost`)

/** The desktop session, system services and shells. */
export const LINUX_KEEP = anyOf(`
  systemd, init, dbus-daemon, dbus-broker, gnome-shell, gnome-session…, plasmashell, kwin…, ksmserver, kded#,
  xfwm4, xfce4-…, mutter, Xorg, Xwayland, gdm…, sddm…, lightdm…, pipewire…, wireplumber, pulseaudio, gvfs…,
  at-spi…, ibus…, fcitx…, tracker…, evolution-…, gsd-…, xdg-…, polkit…, nautilus, bash, zsh, fish, sh, sudo, ssh,
  sshd, tmux, screen, login, agetty, NetworkManager, snapd, containerd, dockerd, distrobox…, podman, conmon,
  flatpak…, bwrap, Xvfb, Xvnc, X, xinit, startx, node-exec…`)

/** What runs below one of these is closed with its container. */
export const CONTAINERS = anyOf(`
  conmon, containerd-shim…, containerd, podman, docker…, crun, runc`)

/** A child of one of these was started from a terminal, and is closed there. */
export const SHELLS = anyOf(`
  bash, zsh, fish, sh, dash, tmux…, screen, sshd, su, sudo, login, konsole, gnome-terminal…, xterm, alacritty,
  kitty, wezterm…, tilix, terminator, ptyxis`)

/** By a Windows process name or a Linux program name, exactly as it is written. */
export const FRIENDLY: ReadonlyMap<string, string> = new Map([
  ['chrome', 'Google Chrome'],
  ['google-chrome', 'Google Chrome'],
  ['chromium', 'Chromium'],
  ['msedge', 'Microsoft Edge'],
  ['firefox', 'Firefox'],
  ['brave', 'Brave Browser'],
  ['code', 'Visual Studio Code'],
  ['Code', 'Visual Studio Code'],
  ['slack', 'Slack'],
  ['Slack', 'Slack'],
  ['discord', 'Discord'],
  ['Discord', 'Discord'],
  ['Teams', 'Microsoft Teams'],
  ['ms-teams', 'Microsoft Teams'],
  ['spotify', 'Spotify'],
  ['Spotify', 'Spotify'],
  ['zoom', 'Zoom'],
  ['Zoom', 'Zoom'],
  ['steam', 'Steam'],
  ['obs', 'OBS Studio'],
  ['obs64', 'OBS Studio'],
  ['LM Studio', 'LM Studio'],
  ['ollama', 'Ollama'],
  ['thunderbird', 'Thunderbird'],
  ['gimp', 'GIMP'],
  ['gimp-2.10', 'GIMP'],
  ['blender', 'Blender'],
  ['krita', 'Krita'],
  ['WINWORD', 'Microsoft Word'],
  ['EXCEL', 'Microsoft Excel'],
  ['POWERPNT', 'Microsoft PowerPoint'],
  ['OUTLOOK', 'Microsoft Outlook'],
  ['xandrel-text-comic-studio', 'Xandrel Manga'],
  ['xandrel-text', 'Xandrel Text'],
])
