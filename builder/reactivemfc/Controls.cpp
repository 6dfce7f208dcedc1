#include "builder/reactivemfc/Controls.h"

#include <QButtonGroup>
#include <QDesktopServices>
#include <QDir>
#include <QPainter>
#include <QStyle>
#include <QStyleOptionButton>
#include <QStylePainter>
#include <QToolButton>
#include <QUrl>
#include <QWheelEvent>
#include <algorithm>

#include "builder/reactivemfc/FileDialogs.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/LocaleManager.h"
#include "builder/reactivemfc/VisualManager.h"
#include "foundation/base/FileSystem.h"

namespace ReactiveMFC {

// CEditCtrl

CEditCtrl::CEditCtrl(const Settings& settings) {
  setPlaceholderText(settings.CueBanner);
  if (settings.Centered) setAlignment(Qt::AlignCenter);
  if (settings.Password) setEchoMode(QLineEdit::Password);
  SetReadOnly(settings.ReadOnly);
  connect(this, &QLineEdit::textEdited, this, [this] { setEdited(); });
  connect(this, &QLineEdit::editingFinished, this, [this] { tidy(); });
}

void CEditCtrl::SetReadOnly(bool isReadOnly) {
  setReadOnly(isReadOnly);
  showColors();
}

QPalette CEditCtrl::getPlainPalette() const {
  QPalette colors;
  if (isReadOnly()) colors.setColor(QPalette::Text, QPalette().color(QPalette::Disabled, QPalette::Text));
  return colors;
}

bool CEditCtrl::GetValue(QString& value) const {
  value = text();
  return true;
}
bool CEditCtrl::GetValue(unsigned& value) const {
  value = CLocaleManager::ParseUInt(text());
  return true;
}
bool CEditCtrl::GetValue(std::set<QString>& value) const {
  value = CLocaleManager::ParseStringSet(text());
  return true;
}

void CEditCtrl::SetValue(const QString& value) {
  kind_ = EKind::Text;
  ShowText(value);
}
void CEditCtrl::SetValue(unsigned value) {
  kind_ = EKind::Number;
  if (!isTyped(value)) ShowText(QString::number(value));
}
void CEditCtrl::SetValue(const std::set<QString>& value) {
  kind_ = EKind::Set;
  if (isTyped(value)) return;
  ShowText(CLocaleManager::JoinStringSet(value), CLocaleManager::MapCaretToJoinedList(text(), cursorPosition(), value));
}

void CEditCtrl::ShowText(const QString& value, int caret) {
  if (value == text()) return;
  const auto selectionBegin = hasSelectedText() ? selectionStart() : cursorPosition();
  const auto selectionEnd = hasSelectedText() ? selectionStart() + selectedText().size() : cursorPosition();
  if (caret < 0) caret = selectionEnd == text().size() ? static_cast<int>(value.size()) : selectionBegin;
  setText(value);
  setCursorPosition(hasFocus() ? caret : 0);  // a long text shows its beginning
}

/// Shows a number or set as it was understood, once the operator has finished it.
void CEditCtrl::tidy() {
  if (kind_ == EKind::Number) ShowText(QString::number(CLocaleManager::ParseUInt(text())));
  if (kind_ == EKind::Set) ShowText(CLocaleManager::JoinStringSet(CLocaleManager::ParseStringSet(text())));
}

// CMultiLineEditCtrl

CMultiLineEditCtrl::CMultiLineEditCtrl(bool isReadOnly) {
  setReadOnly(isReadOnly);
  setTabChangesFocus(true);
  connect(this, &QPlainTextEdit::textChanged, this, [this] {
    if (!isFilling_) setEdited();
  });
}

bool CMultiLineEditCtrl::GetValue(QString& value) const {
  value = toPlainText();
  return true;
}

void CMultiLineEditCtrl::SetValue(const QString& value) {
  if (value == toPlainText()) return;
  isFilling_ = true;
  setPlainText(value);
  isFilling_ = false;
}

// CStaticCtrl

namespace {
constexpr int c_padding = 4;
}

CStaticCtrl::CStaticCtrl(const QString& text, const Settings& settings) : settings_(settings) {
  setTextFormat(Qt::PlainText);
  setText(text);
  setSizePolicy(settings.AutoWidth ? QSizePolicy::Fixed : QSizePolicy::Preferred, QSizePolicy::Fixed);
  QFont own;  // only what is set here differs from the window's font
  if (settings.Bold || settings.IsHeading) own.setBold(true);
  if (settings.FontHeight > 0) own.setPixelSize(settings.FontHeight);
  setFont(own);
  if (settings.TextColor.isValid()) showColors();
}

QPalette CStaticCtrl::getPlainPalette() const {
  QPalette colors;
  if (settings_.TextColor.isValid()) colors.setColor(QPalette::WindowText, settings_.TextColor);
  return colors;
}

void CStaticCtrl::SetValue(const QString& value) {
  if (value == text()) return;
  setText(value);
  updateGeometry();
}

QSize CStaticCtrl::sizeHint() const {
  const QFontMetrics font = fontMetrics();
  return {font.horizontalAdvance(text()) + 2 * c_padding + 1, font.height() + 2 * c_padding};
}

QSize CStaticCtrl::minimumSizeHint() const {
  return settings_.AutoWidth ? sizeHint() : QSize(2 * c_padding, sizeHint().height());
}

void CStaticCtrl::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  if (settings_.IsHeading) {
    const QColor window = palette().color(QPalette::Window);
    painter.fillRect(rect(), IsDark(palette()) ? window.lighter(140) : window);
  }
  const QRect inside = rect().adjusted(c_padding, 0, -c_padding, 0);
  const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, inside.width());
  style()->drawItemText(&painter, inside, Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(), shown,
                        QPalette::WindowText);
}

// CValidationCtrl

CValidationCtrl::CValidationCtrl() {
  setTextFormat(Qt::PlainText);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void CValidationCtrl::SetValue(const CStateValidation& value) {
  icon_ = value.Status == CStateValidation::Error ? "Error" : "Warning";
  setText(value.Message);
  setToolTip(value.Message);
}

QSize CValidationCtrl::sizeHint() const {
  const int height = fontMetrics().height() + 2 * c_padding;
  return {height + fontMetrics().horizontalAdvance(text()) + c_padding + 1, height};
}

QSize CValidationCtrl::minimumSizeHint() const { return {sizeHint().height(), sizeHint().height()}; }

void CValidationCtrl::paintEvent(QPaintEvent*) {
  if (text().isEmpty()) return;
  QPainter painter(this);
  const int size = fontMetrics().height();
  GetIcon(icon_).paint(&painter, QRect(0, (height() - size) / 2, size, size));
  const QRect inside = rect().adjusted(size + c_padding, 0, 0, 0);
  style()->drawItemText(&painter, inside, Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(),
                        fontMetrics().elidedText(text(), Qt::ElideRight, inside.width()), QPalette::WindowText);
}

// CComboBoxCtrl

CComboBoxCtrl::CComboBoxCtrl(const Settings& settings) : isSorted_(settings.Sorted) {
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  setMinimumContentsLength(6);
  SetItems(settings.Items);
  SetReadOnly(settings.ReadOnly);
  connect(this, &QComboBox::activated, this, [this] {
    value_ = currentText();
    setEdited();
  });
}

bool CComboBoxCtrl::GetValue(QString& value) const {
  if (currentIndex() < 0) return false;
  value = currentText();
  return true;
}

void CComboBoxCtrl::SetValue(const QString& value) {
  value_ = value;
  setPlaceholderText(value);
  setCurrentIndex(findText(value, Qt::MatchExactly | Qt::MatchCaseSensitive));
}

int CComboBoxCtrl::getItemIndex() const { return currentIndex() < 0 ? -1 : currentData().toInt(); }

void CComboBoxCtrl::setItemIndex(int index) {
  if (items_.isEmpty()) return;
  SetValue(items_[std::clamp<qsizetype>(index, 0, items_.size() - 1)]);
}

void CComboBoxCtrl::SetItems(const QStringList& items) {
  items_ = items;
  std::vector<int> order(static_cast<size_t>(items.size()));
  for (size_t i = 0; i < order.size(); ++i) order[i] = static_cast<int>(i);
  if (isSorted_) {
    std::ranges::stable_sort(order, [&](int a, int b) { return items[a].compare(items[b], Qt::CaseInsensitive) < 0; });
  }
  clear();
  for (const int i : order) addItem(items[i], i);
  SetValue(value_);
}

void CComboBoxCtrl::ResetContent() {
  value_.clear();
  SetItems({});
}

void CComboBoxCtrl::wheelEvent(QWheelEvent* event) {
  // Whoever scrolls past the box does not mean to change it.
  hasFocus() ? QComboBox::wheelEvent(event) : event->ignore();
}

// Buttons

/// The least size of whatever is clicked.
static QSize GetMinimumButtonSize(const QWidget& window) { return MapDialogUnits({50, 14}, window); }

CButtonCtrl::CButtonCtrl(const QString& text, std::function<void()> onClick, const Settings& settings)
    : QPushButton(text), imagePosition_(settings.ImagePosition), onClick_(std::move(onClick)) {
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  if (!settings.Icon.isEmpty()) setIcon(GetIcon(settings.Icon));
  if (!settings.TabStop) setFocusPolicy(Qt::NoFocus);
  connect(this, &QPushButton::clicked, this, [this] {
    if (const auto callback = onClick_) RunGuarded(callback);  // which may destroy the button
  });
}

QSize CButtonCtrl::sizeHint() const {
  QSize size = QPushButton::sizeHint().expandedTo(GetMinimumButtonSize(*this));
  if (imagePosition_ == Settings::Above) size.rheight() += iconSize().height();
  return size;
}

void CButtonCtrl::paintEvent(QPaintEvent* event) {
  if (icon().isNull()) return QPushButton::paintEvent(event);
  QStylePainter painter(this);
  QStyleOptionButton button;
  initStyleOption(&button);
  button.text.clear();
  button.icon = {};
  painter.drawControl(QStyle::CE_PushButton, button);

  // Picture and text stand at opposite sides of a place in the middle.
  const QSize image = iconSize(), words = fontMetrics().size(Qt::TextShowMnemonic, text());
  const int gap = text().isEmpty() ? 0 : c_padding;
  const bool isAbove = imagePosition_ == Settings::Above, isLeft = imagePosition_ == Settings::Left;
  QSize size = image.expandedTo(words);
  isAbove ? size.setHeight(image.height() + gap + words.height()) : size.setWidth(image.width() + gap + words.width());
  const QRect place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, rect());
  const Qt::Alignment left = Qt::AlignLeft | Qt::AlignVCenter, right = Qt::AlignRight | Qt::AlignVCenter;
  const Qt::Alignment imageSide = isAbove ? Qt::AlignHCenter | Qt::AlignTop : isLeft ? left : right;
  const Qt::Alignment textSide = isAbove ? Qt::AlignHCenter | Qt::AlignBottom : isLeft ? right : left;
  icon().paint(&painter, QStyle::alignedRect(Qt::LeftToRight, imageSide, image, place), Qt::AlignCenter,
               isEnabled() ? QIcon::Normal : QIcon::Disabled);
  painter.drawItemText(place, textSide | Qt::TextShowMnemonic, palette(), isEnabled(), text(), QPalette::ButtonText);
}

CCheckBoxCtrl::CCheckBoxCtrl(const QString& text, bool isReadOnly) {
  setText(text);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  SetReadOnly(isReadOnly);
  connect(this, &QCheckBox::clicked, this, [this] { setEdited(); });
}

bool CCheckBoxCtrl::GetValue(bool& value) const {
  value = isChecked();
  return true;
}

QSize CCheckBoxCtrl::sizeHint() const { return QCheckBox::sizeHint().expandedTo(GetMinimumButtonSize(*this)); }

CRadioButtonCtrl::CRadioButtonCtrl(const QString& text, bool isFirstInGroup) : isFirstInGroup_(isFirstInGroup) {
  setText(text);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  connect(this, &QRadioButton::clicked, this, [this] { setEdited(); });
}

bool CRadioButtonCtrl::GetValue(bool& value) const {
  value = isChecked();
  return true;
}

void CRadioButtonCtrl::SetValue(bool value) {
  QButtonGroup* const others = group();
  if (others) others->setExclusive(false);  // else the last one could not be cleared
  setChecked(value);
  if (others) others->setExclusive(true);
}

QSize CRadioButtonCtrl::sizeHint() const { return QRadioButton::sizeHint().expandedTo(GetMinimumButtonSize(*this)); }

void CRadioButtonCtrl::changeEvent(QEvent* event) {
  QRadioButton::changeEvent(event);
  if (event->type() != QEvent::ParentChange || !parentWidget()) return;
  if (isFirstInGroup_) return (new QButtonGroup(this))->addButton(this);
  const auto others = parentWidget()->findChildren<QRadioButton*>(QString(), Qt::FindDirectChildrenOnly);
  for (auto other = others.rbegin(); other != others.rend(); ++other) {
    if (*other != this && (*other)->group()) return (*other)->group()->addButton(this);
  }
}

// CBrowseCtrl

CBrowseCtrl::CBrowseCtrl(const Settings& settings)
    : CEditCtrl({.ReadOnly = settings.ReadOnly}), browse_(settings), button_(new QToolButton(this)) {
  button_->setText("...");
  button_->setAutoRaise(true);
  button_->setCursor(Qt::ArrowCursor);
  button_->setFocusPolicy(Qt::StrongFocus);
  button_->setAccessibleName("Browse");
  button_->setToolTip("Browse...");
  connect(button_, &QToolButton::clicked, this, [this] { RunGuarded([this] { Browse(); }); });
  SetReadOnly(settings.ReadOnly);
}

void CBrowseCtrl::SetReadOnly(bool isReadOnly) {
  CEditCtrl::SetReadOnly(isReadOnly);
  button_->setVisible(!isReadOnly);
  setTextMargins(0, 0, isReadOnly ? 0 : button_->sizeHint().width(), 0);
}

void CBrowseCtrl::resizeEvent(QResizeEvent* event) {
  CEditCtrl::resizeEvent(event);
  const int width = button_->sizeHint().width();
  button_->setGeometry(rect().right() - width, 1, width, height() - 2);
}

QString CBrowseCtrl::MakeFieldText(const QString& chosenPath, const QString& baseFolder, bool wasRelative) {
  if (!wasRelative || baseFolder.isEmpty()) return chosenPath;
  const QString folder = baseFolder.endsWith('/') ? baseFolder : baseFolder + '/';
  return chosenPath.startsWith(folder) ? chosenPath.mid(folder.size()) : chosenPath;
}

void CBrowseCtrl::Browse() {
  const QPointer<CBrowseCtrl> self(this);  // dialogs run the event loop
  if (browse_.BrowseKind == Callback) {
    if (const auto callback = browse_.OnBrowse) callback();
    if (self) setFocus();
    return;
  }
  const QString present = KvFileSystem::FromForeign(text());
  const QString base = KvFileSystem::FromForeign(browse_.BaseFolder);
  const bool isRelative = QDir::isRelativePath(present);
  QString chosen;
  if (browse_.BrowseKind == Folder) {
    ShowFolderDialog(this, present.isEmpty() ? base : present, chosen);
  } else {
    const QString start = isRelative ? base : KvFileSystem::SplitPath(present).folder;
    const QStringList files = ShowFileDialog(browse_.BrowseKind == OpenFile ? EFileDialog::Open : EFileDialog::Save,
                                             this, start, present, browse_.Filters, browse_.DefaultExtension);
    if (files.size() == 1) chosen = MakeFieldText(files.front(), base, isRelative);
  }
  if (!self) return;
  setFocus();
  if (chosen.isEmpty()) return;
  setText(chosen);
  setModified(true);
  setEdited();
}

// CSeparatorCtrl

CSeparatorCtrl::CSeparatorCtrl(const Settings& settings) : settings_(settings) {
  setSizePolicy(settings.Horizontal ? QSizePolicy::Preferred : QSizePolicy::Fixed,
                settings.Horizontal ? QSizePolicy::Fixed : QSizePolicy::Preferred);
}

QSize CSeparatorCtrl::sizeHint() const {
  const int thickness = settings_.Thickness > 0 ? settings_.Thickness : fontMetrics().height();
  return {thickness, thickness};
}

void CSeparatorCtrl::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  const QColor line = settings_.LineColor.isValid() ? settings_.LineColor : GetFrameColor(palette());
  if (settings_.Pattern == Settings::Solid) return painter.fillRect(rect(), line);

  QImage pattern(16, 16, QImage::Format_ARGB32);
  pattern.fill(Qt::transparent);
  for (int y = 0; y < 16; ++y) {
    for (int x = 0; x < 16; ++x) {
      const int place = settings_.Pattern == Settings::VerticalStripes     ? x
                        : settings_.Pattern == Settings::HorizontalStripes ? y
                                                                           : (x + y) % 16;
      if (place < 8) pattern.setPixelColor(x, y, line);
    }
  }
  painter.fillRect(rect(), QBrush(pattern));
}

// CBitmapCtrl

CBitmapCtrl::CBitmapCtrl(const QString& picture, const QSize& size) : picture_(GetIcon(picture)), size_(size) {
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CBitmapCtrl::SetBitmap(const QString& picture) {
  picture_ = GetIcon(picture);
  update();
}

void CBitmapCtrl::SetBitmap(const QPixmap& picture) {
  picture_ = picture;
  update();
}

void CBitmapCtrl::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  picture_.paint(&painter, rect());
}

// CLinkCtrl

CLinkCtrl::CLinkCtrl(const QString& text, const QString& url, const QString& toolTip)
    : QLabel("<a href=\"" + url.toHtmlEscaped() + "\">" + text.toHtmlEscaped() + "</a>") {
  setTextFormat(Qt::RichText);
  setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  setToolTip(toolTip);
  setAccessibleName(text);
  connect(this, &QLabel::linkActivated, this, &OpenLink);
}

bool OpenLink(const QString& url) {
  const QUrl target(url, QUrl::StrictMode);
  const bool isAllowed = QStringList{"http", "https", "mailto"}.contains(target.scheme());
  return isAllowed && QDesktopServices::openUrl(target);
}

}  // namespace ReactiveMFC
