#include "view3d/lines/HermiteSplineObject.h"

#include <algorithm>
#include <optional>
#include <ostream>
#include <utility>

#include "foundation/base/StreamBinary.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/StoredMembers.h"

const CbRTTI KvHermiteSplineObject::RTTI{
    "KvHermiteSplineObject", {&KvLineObject::RTTI}, CreateObject<KvHermiteSplineObject>};

namespace {

constexpr const char* c_name = "hermite spline object";

float GetSizeFactor(KvHermiteSplineObject::EDotSize size) {
  constexpr float c_factors[] = {10, 2, 0.5f};
  return size < std::size(c_factors) ? c_factors[size] : 0;
}

/// The length of the line up to a control vertex; nothing when it is none of the spline's.
std::optional<float> FindParameter(KvHermiteSpline& spline, const KvHermiteSplineVertex* wanted) {
  const KvPolyline3D& line = spline.GetSubdivision();
  for (const KvHermiteSplineVertex& vertex : spline.GetControlVertices()) {
    if (&vertex == wanted) return line.GetParametrization(*vertex.subdivisionVertex);
  }
  return {};
}

}  // namespace

KvHermiteSplineObject::KvHermiteSplineObject() : KvHermiteSplineObject(std::make_shared<KvHermiteSpline>()) {}

KvHermiteSplineObject::KvHermiteSplineObject(std::shared_ptr<KvHermiteSpline> spline)
    : KvDataInterface(std::move(spline)) {
  SetName(c_name);
}

KvHermiteSplineObject::KvHermiteSplineObject(KvNodePtr node) : KvDataInterface(std::move(node)) { SetName(c_name); }

// Highlights and dots

void KvHermiteSplineObject::SetHighlighted(const KvHermiteSplineVertex* from, const KvHermiteSplineVertex* to) {
  set(highlightFrom_, from);
  set(highlightTo_, to);
}

void KvHermiteSplineObject::SetHighlightedByRadius(float centre, float radius) {
  RemoveHighlighted();
  const auto spline = GetScopedAccessWrite();
  if (!spline) return;
  const float length = spline->GetSubdivision().GetParametrizationMax();
  const float from = centre - radius, to = centre + radius;
  const auto add = [&](float begin, float end) { AddHighlighted(begin, end, c_highlightedAttribute); };
  if (length < 2 * radius) {
    add(0, length);
  } else if (spline->IsClosed() && from < 0) {
    add(0, to);
    add(from + length, length);
  } else if (spline->IsClosed() && to > length) {
    add(0, to - length);
    add(from, length);
  } else {
    add(std::max(from, 0.0f), std::min(to, length));
  }
}

void KvHermiteSplineObject::updateHighlighting(KvHermiteSpline& spline) {
  const std::optional<float> from = FindParameter(spline, highlightFrom_), to = FindParameter(spline, highlightTo_);
  if (from && to) SetHighlighted(*from, *to, c_highlightedAttribute);
}

const KvHermiteSplineObject::SDot* KvHermiteSplineObject::findDot(const KvHermiteSplineVertex& vertex) const {
  if (vertex.flags & KvHermiteSplineVertex::c_largeDot) return &largeDot_;
  if (vertex.flags & KvHermiteSplineVertex::c_mediumDot) return &mediumDot_;
  return vertex.flags & KvHermiteSplineVertex::c_smallDot ? &smallDot_ : nullptr;
}

void KvHermiteSplineObject::addDots(KvHermiteSpline& spline) {
  const KvPolyline3D& line = spline.GetSubdivision();
  for (const KvHermiteSplineVertex& vertex : spline.GetControlVertices()) {
    if (const SDot* const dot = findDot(vertex)) {
      AddHighlightedDot(line.GetParametrization(*vertex.subdivisionVertex), vertex.position, GetSizeFactor(dot->size),
                        dot->color);
    }
  }
}

// Drawing and bounds

// Write access, because a dirty subdivision is computed. It lasts to the end, so dots and line show the same spline.
int32_t KvHermiteSplineObject::Init(Graphics::CDevice& device) {
  const auto spline = GetScopedAccessWrite(ELockingMethod::TryOnce);
  if (!spline) return 0;  // stays marked, so it is tried again for the next picture
  if (GetHighlighting()) updateHighlighting(*spline);
  RemoveAllHighlightedDots();
  if (areDotsVisible_) addDots(*spline);
  return KvLineObject::Init(device);
}

bool KvHermiteSplineObject::initPolylineData(KvPolyline3D& polyline, std::vector<KvPolylineVertex*>& sourceVertices) {
  const auto spline = GetScopedAccessWrite(ELockingMethod::TryOnce);
  if (!spline) return false;
  const KvPolyline3D none;
  copyPolyline(spline->GetControlVertexCount() > 1 ? spline->GetSubdivision() : none, polyline, sourceVertices);
  return true;
}

void KvHermiteSplineObject::ComputeBoundingBox() {
  if (const auto spline = GetScopedAccessRead(ELockingMethod::TryOnce)) setBoundingBox(spline->ComputeBoundingBox());
}

void KvHermiteSplineObject::ComputeBoundingSphere() {
  if (const auto spline = GetScopedAccessRead(ELockingMethod::TryOnce))
    setBoundingSphere(spline->ComputeBoundingSphere());
}

// Records

void KvHermiteSplineObject::Dump(std::ostream& stream, uint32_t depth) const {
  const auto spline = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!spline) return;
  KvLineObject::Dump(stream, depth);
  const std::string indent = getIndent(depth);
  const KvPolyline3D line = spline->CopySubdivision();
  stream << indent << "    Kontrollknoten: " << spline->GetControlVertexCount() << " ("
         << (spline->IsClosed() ? "geschlossen" : "offen") << ")\n"
         << indent << "    Subdividierte Knoten: " << line.GetVertexCount() << '\n'
         << indent << "    Subdividierte Länge:  " << line.GetParametrizationMax() << '\n';

  const auto dumpColors = [&](EObjectState state, uint32_t attribute) {
    const auto phong = std::dynamic_pointer_cast<KvPropertyPhong>(GetMaterial(state).GetProperty(attribute));
    if (!phong) return;
    stream << indent << (state == eOS_Normal ? "    Normal, " : "    Selected, ")
           << (attribute == c_highlightedAttribute ? "Highlighted" : "Normal")
           << ": DiffuseColor: " << phong->GetColorDiffuse().ToString()
           << (state == eOS_Normal ? ", SpecularColor: " : ", SpecularNormalColor: ")
           << phong->GetColorSpecular().ToString() << '\n';
  };
  for (const EObjectState state : {eOS_Normal, eOS_Selected}) {
    dumpColors(state, 0);
    dumpColors(state, c_highlightedAttribute);
  }
  const char* const renderer = GetRenderer() == eR_WideLine ? "eR_WideLine"
                               : GetRenderer() == eR_Tube   ? "eR_Tube"
                                                            : "?";
  stream << indent << "    LineWidth:   " << GetLineWidth() << '\n'
         << indent << "    Renderer:    " << renderer << '\n';
}

void KvHermiteSplineObject::Serialize(CbStreamWriteBinary& stream) const {
  const auto spline = GetScopedAccessRead(ELockingMethod::TryOnce);
  if (!spline) throw CbException("A spline object without a spline cannot be stored.");
  stream.WriteVersion(1);
  KvLineObject::Serialize(stream);
  WriteClassName(stream, *spline);
  spline->Serialize(stream);
}

void KvHermiteSplineObject::Serialize(CbStreamReadBinary& stream) {
  areDotsVisible_ = false;
  highlightFrom_ = highlightTo_ = nullptr;
  stream.ReadAndCompareVersion(1);
  KvLineObject::Serialize(stream);
  std::shared_ptr<KvHermiteSpline> spline = CreateByName<KvHermiteSpline>(stream.Read<std::string>());
  spline->Serialize(stream);
  SetData(std::move(spline));
}
